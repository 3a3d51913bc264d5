import { FileIcon, FolderIcon, InfoIcon, SettingsIcon, XIcon } from 'lucide-react'
import { useState } from 'react'
import { Bar, BarChart, CartesianGrid, XAxis } from 'recharts'
import { Accordion, AccordionContent, AccordionItem, AccordionTrigger } from '../controls/accordion.tsx'
import { Alert, AlertDescription, AlertTitle } from '../controls/alert.tsx'
import { AspectRatio } from '../controls/aspect-ratio.tsx'
import { Avatar, AvatarFallback } from '../controls/avatar.tsx'
import { BrandLogo } from '../controls/brand-logo.tsx'
import {
  Breadcrumb,
  BreadcrumbEllipsis,
  BreadcrumbItem,
  BreadcrumbLink,
  BreadcrumbList,
  BreadcrumbPage,
  BreadcrumbSeparator,
} from '../controls/breadcrumb.tsx'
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
  Carousel,
  CarouselContent,
  CarouselItem,
  CarouselNext,
  CarouselPrevious,
} from '../controls/carousel.tsx'
import { ChartContainer, ChartTooltip, ChartTooltipContent } from '../controls/chart.tsx'
import { Collapsible, CollapsibleContent, CollapsibleTrigger } from '../controls/collapsible.tsx'
import {
  Command,
  CommandEmpty,
  CommandGroup,
  CommandInput,
  CommandItem,
  CommandList,
  CommandShortcut,
} from '../controls/command.tsx'
import { SimpleDataTable } from '../controls/data-table.tsx'
import {
  Pagination,
  PaginationContent,
  PaginationEllipsis,
  PaginationItem,
  PaginationLink,
  PaginationNext,
  PaginationPrevious,
} from '../controls/pagination.tsx'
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
import { Row, Section } from './Section.tsx'

const months = [
  { month: 'Jan', desktop: 186 },
  { month: 'Feb', desktop: 305 },
  { month: 'Mar', desktop: 237 },
  { month: 'Apr', desktop: 273 },
  { month: 'May', desktop: 209 },
  { month: 'Jun', desktop: 214 },
]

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
        <Alert className="w-80">
          <InfoIcon />
          <AlertTitle>Heads up</AlertTitle>
          <AlertDescription>Your changes are ready to preview.</AlertDescription>
        </Alert>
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
        <Accordion type="single" collapsible defaultValue="overview" className="w-80">
          <AccordionItem value="overview">
            <AccordionTrigger>What is it?</AccordionTrigger>
            <AccordionContent>A reusable, accessible primitive.</AccordionContent>
          </AccordionItem>
          <AccordionItem value="usage">
            <AccordionTrigger>Where is it used?</AccordionTrigger>
            <AccordionContent>Everywhere.</AccordionContent>
          </AccordionItem>
        </Accordion>
        <Collapsible defaultOpen className="w-60 self-start">
          <CollapsibleTrigger asChild>
            <Button variant="outline">Toggle details</Button>
          </CollapsibleTrigger>
          <CollapsibleContent className="pt-2">Details stay out of the way.</CollapsibleContent>
        </Collapsible>
      </Row>
      <Row name="Navigation">
        <Breadcrumb>
          <BreadcrumbList>
            <BreadcrumbItem>
              <BreadcrumbLink href="#registry">Registry</BreadcrumbLink>
            </BreadcrumbItem>
            <BreadcrumbSeparator />
            <BreadcrumbItem>
              <BreadcrumbEllipsis />
            </BreadcrumbItem>
            <BreadcrumbSeparator />
            <BreadcrumbItem>
              <BreadcrumbPage>Checkbox</BreadcrumbPage>
            </BreadcrumbItem>
          </BreadcrumbList>
        </Breadcrumb>
        <Pagination className="mx-0 w-auto">
          <PaginationContent>
            <PaginationItem>
              <PaginationPrevious href="#1" />
            </PaginationItem>
            <PaginationItem>
              <PaginationLink href="#1" isActive>
                1
              </PaginationLink>
            </PaginationItem>
            <PaginationItem>
              <PaginationLink href="#2">2</PaginationLink>
            </PaginationItem>
            <PaginationItem>
              <PaginationEllipsis />
            </PaginationItem>
            <PaginationItem>
              <PaginationNext href="#2" />
            </PaginationItem>
          </PaginationContent>
        </Pagination>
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
        <SimpleDataTable
          columns={[
            { accessor: 'name', header: 'Component' },
            { accessor: 'status', header: 'Status' },
          ]}
          data={[{ id: 1, name: 'Chart', status: 'Preview' }]}
        />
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
        <div className="w-40 overflow-hidden rounded-lg border">
          <AspectRatio ratio={16 / 9} className="flex items-center justify-center bg-muted">
            16:9
          </AspectRatio>
        </div>
        <Carousel className="mx-12 w-48" opts={{ loop: true }} aria-label="Slides">
          <CarouselContent>
            {['Tokens', 'Components', 'Patterns'].map(word => (
              <CarouselItem key={word} aria-label={word}>
                <Card className="items-center">{word}</Card>
              </CarouselItem>
            ))}
          </CarouselContent>
          <CarouselPrevious />
          <CarouselNext />
        </Carousel>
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
        <ChartContainer className="w-96" config={{ desktop: { color: 'var(--primary)', label: 'Desktop' } }}>
          <BarChart accessibilityLayer data={months}>
            <CartesianGrid vertical={false} />
            <XAxis dataKey="month" axisLine={false} tickLine={false} tickMargin={8} />
            <ChartTooltip cursor={false} content={<ChartTooltipContent />} />
            <Bar dataKey="desktop" fill="var(--color-desktop)" radius={4} />
          </BarChart>
        </ChartContainer>
      </Row>
    </Section>
  )
}
