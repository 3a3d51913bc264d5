import { FileIcon, FolderIcon, SettingsIcon, XIcon } from 'lucide-react'
import { useState } from 'react'
import { Alert, AlertDescription, AlertTitle } from '../controls/alert.tsx'
import { Avatar, AvatarFallback } from '../controls/avatar.tsx'
import { BrandLogo } from '../controls/brand-logo.tsx'
import { Button } from '../controls/button.tsx'
import {
  Card,
  CardAction,
  CardContent,
  CardDescription,
  CardFooter,
  CardHeader,
  CardTitle,
} from '../controls/card.tsx'
import {
  Command,
  CommandEmpty,
  CommandGroup,
  CommandInput,
  CommandItem,
  CommandList,
  CommandShortcut,
} from '../controls/command.tsx'
import { Progress } from '../controls/progress.tsx'
import {
  ResizableEdgeHandle,
  ResizableHandle,
  ResizablePanel,
  ResizablePanelGroup,
} from '../controls/resizable.tsx'
import { ScrollArea } from '../controls/scroll-area.tsx'
import { Separator } from '../controls/separator.tsx'
import {
  Sidebar,
  SidebarContent,
  SidebarFooter,
  SidebarGroup,
  SidebarGroupLabel,
  SidebarMenu,
  SidebarMenuAction,
  SidebarMenuBadge,
  SidebarMenuButton,
  SidebarMenuItem,
} from '../controls/sidebar.tsx'
import { Skeleton } from '../controls/skeleton.tsx'
import { Spinner } from '../controls/spinner.tsx'
import {
  Table,
  TableBody,
  TableCaption,
  TableCell,
  TableHead,
  TableHeader,
  TableRow,
} from '../controls/table.tsx'
import { Tabs, TabsContent, TabsList, TabsTrigger } from '../controls/tabs.tsx'
import { Preview, Row, Section } from './Section.tsx'

function SidePanel() {
  const [width, setWidth] = useState(200)
  return (
    <div className="relative rounded-lg border p-3" style={{ width }}>
      {width} px wide
      <ResizableEdgeHandle min={120} max={320} value={width} onValueChange={setWidth} />
    </div>
  )
}

export function ContentSection() {
  return (
    <Section title="Content">
      <Row name="Alert">
        <Preview name="alert" />
        <Alert variant="destructive" className="w-80">
          <AlertTitle>The folder can't be read</AlertTitle>
          <AlertDescription>Check that it still exists.</AlertDescription>
        </Alert>
      </Row>
      <Row name="Card">
        <Card className="w-80">
          <CardHeader>
            <CardTitle>Usage</CardTitle>
            <CardDescription>Shared tokens across the app.</CardDescription>
            <CardAction>
              <Button size="sm" variant="outline">
                Edit
              </Button>
            </CardAction>
          </CardHeader>
          <CardContent>
            <Progress value={68} aria-label="Upload" />
          </CardContent>
          <CardFooter>
            <Button>Continue</Button>
            <Button variant="ghost">Skip</Button>
          </CardFooter>
        </Card>
      </Row>
      <Row name="Tabs">
        <Tabs defaultValue="preview" className="w-80">
          <TabsList>
            <TabsTrigger value="preview">Preview</TabsTrigger>
            <TabsTrigger value="code">Code</TabsTrigger>
            <TabsTrigger value="history" disabled>
              History
            </TabsTrigger>
          </TabsList>
          <TabsContent value="preview">A layered section of content.</TabsContent>
          <TabsContent value="code">registry/tabs</TabsContent>
        </Tabs>
      </Row>
      <Row name="Accordion">
        <Preview name="accordion" />
        <Preview name="collapsible" />
      </Row>
      <Row name="Navigation">
        <Preview name="breadcrumb" />
        <Preview name="pagination" />
      </Row>
      <Row name="Table">
        <Table>
          <TableCaption>Releases of this week</TableCaption>
          <TableHeader>
            <TableRow>
              <TableHead>Component</TableHead>
              <TableHead>Status</TableHead>
              <TableHead className="text-right">Version</TableHead>
            </TableRow>
          </TableHeader>
          <TableBody>
            <TableRow>
              <TableCell>Checkbox</TableCell>
              <TableCell>Stable</TableCell>
              <TableCell className="text-right tabular-nums">1.0</TableCell>
            </TableRow>
            <TableRow data-state="selected">
              <TableCell>Dialog</TableCell>
              <TableCell>Stable</TableCell>
              <TableCell className="text-right tabular-nums">1.0</TableCell>
            </TableRow>
          </TableBody>
        </Table>
        <Preview name="data-table" />
      </Row>
      <Row name="Command">
        <Command className="h-52 w-80 border" label="Components">
          <CommandInput placeholder="Search components..." />
          <CommandList>
            <CommandEmpty>No component found.</CommandEmpty>
            <CommandGroup heading="Registry">
              <CommandItem value="button">
                <FileIcon />
                Button
                <CommandShortcut>Ctrl+B</CommandShortcut>
              </CommandItem>
              <CommandItem value="checkbox">
                <FileIcon />
                Checkbox
              </CommandItem>
              <CommandItem value="dialog" disabled>
                <FileIcon />
                Dialog
              </CommandItem>
            </CommandGroup>
          </CommandList>
        </Command>
        <Sidebar className="h-52 w-52 rounded-lg border" aria-label="Example">
          <SidebarContent>
            <SidebarGroup>
              <SidebarGroupLabel>Project</SidebarGroupLabel>
              <SidebarMenu>
                <SidebarMenuItem>
                  <SidebarMenuButton isActive>
                    <FolderIcon />
                    <span>Documents</span>
                  </SidebarMenuButton>
                </SidebarMenuItem>
                <SidebarMenuItem>
                  <SidebarMenuButton>
                    <FileIcon />
                    <span>A rather long name of a document</span>
                  </SidebarMenuButton>
                  <SidebarMenuAction aria-label="Close">
                    <XIcon />
                  </SidebarMenuAction>
                </SidebarMenuItem>
                <SidebarMenuItem>
                  <SidebarMenuButton>
                    <FileIcon />
                    <span>Inbox</span>
                    <SidebarMenuBadge>12</SidebarMenuBadge>
                  </SidebarMenuButton>
                </SidebarMenuItem>
              </SidebarMenu>
            </SidebarGroup>
          </SidebarContent>
          <SidebarFooter>
            <SidebarMenuButton>
              <SettingsIcon />
              <span>Settings</span>
            </SidebarMenuButton>
          </SidebarFooter>
        </Sidebar>
      </Row>
      <Row name="Panels">
        <ResizablePanelGroup className="h-24! w-80! rounded-lg border" orientation="horizontal">
          <ResizablePanel className="p-3">One</ResizablePanel>
          <ResizableHandle />
          <ResizablePanel className="p-3">Two</ResizablePanel>
        </ResizablePanelGroup>
        <SidePanel />
        <ScrollArea className="h-24 w-40 rounded-lg border">
          <div className="p-3">
            {Array.from({ length: 12 }, (_, index) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: the lines never change
              <p key={index}>Line {index + 1}</p>
            ))}
          </div>
        </ScrollArea>
      </Row>
      <Row name="Media">
        <Avatar size="sm">
          <AvatarFallback>DR</AvatarFallback>
        </Avatar>
        <Avatar>
          <AvatarFallback>DR</AvatarFallback>
        </Avatar>
        <Avatar size="lg">
          <AvatarFallback>DS</AvatarFallback>
        </Avatar>
        <BrandLogo className="h-8" />
        <Preview name="aspect-ratio" />
        <Preview name="carousel" />
      </Row>
      <Row name="Waiting">
        <Spinner />
        <Progress className="w-40" aria-label="Known" value={40} />
        <Progress className="w-40" aria-label="Unknown" />
        <Separator orientation="vertical" />
        <div className="flex w-40 flex-col gap-2">
          <Skeleton className="w-3/4" />
          <Skeleton className="w-1/2" />
        </div>
      </Row>
      <Row name="Chart">
        <Preview name="chart" />
      </Row>
    </Section>
  )
}
