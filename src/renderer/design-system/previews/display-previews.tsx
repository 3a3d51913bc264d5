import { InfoIcon } from 'lucide-react'
import { Bar, BarChart, CartesianGrid, XAxis } from 'recharts'
import { Alert, AlertDescription, AlertTitle } from '../../controls/alert.tsx'
import { AspectRatio } from '../../controls/aspect-ratio.tsx'
import { Avatar, AvatarFallback } from '../../controls/avatar.tsx'
import { Badge } from '../../controls/badge.tsx'
import {
  Breadcrumb,
  BreadcrumbEllipsis,
  BreadcrumbItem,
  BreadcrumbLink,
  BreadcrumbList,
  BreadcrumbPage,
  BreadcrumbSeparator,
} from '../../controls/breadcrumb.tsx'
import { Button } from '../../controls/button.tsx'
import { Card, CardContent, CardHeader, CardTitle } from '../../controls/card.tsx'
import { ChartContainer, ChartTooltip, ChartTooltipContent } from '../../controls/chart.tsx'
import { SimpleDataTable } from '../../controls/data-table.tsx'
import {
  Pagination,
  PaginationContent,
  PaginationEllipsis,
  PaginationItem,
  PaginationLink,
  PaginationNext,
  PaginationPrevious,
} from '../../controls/pagination.tsx'
import { Progress } from '../../controls/progress.tsx'
import { Separator } from '../../controls/separator.tsx'
import { Skeleton } from '../../controls/skeleton.tsx'
import { Table, TableBody, TableCell, TableHead, TableHeader, TableRow } from '../../controls/table.tsx'
import type { PreviewTable } from './preview-table.ts'

const MONTHS = [
  { month: 'Jan', desktop: 186 },
  { month: 'Feb', desktop: 305 },
  { month: 'Mar', desktop: 237 },
  { month: 'Apr', desktop: 273 },
  { month: 'May', desktop: 209 },
  { month: 'Jun', desktop: 214 },
]

/** Entries that only show something. */
export const DISPLAY_PREVIEWS: PreviewTable = {
  alert: () => (
    <Alert className="max-w-md">
      <InfoIcon />
      <AlertTitle>Heads up</AlertTitle>
      <AlertDescription>Your registry changes are ready to preview.</AlertDescription>
    </Alert>
  ),

  'aspect-ratio': () => (
    <div className="w-80 overflow-hidden rounded-lg border">
      <AspectRatio className="flex items-center justify-center bg-muted" ratio={16 / 9}>
        16:9 preview
      </AspectRatio>
    </div>
  ),

  avatar: () => (
    <div className="flex items-center gap-3">
      <Avatar size="lg">
        <AvatarFallback>DS</AvatarFallback>
      </Avatar>
      <div className="flex flex-col">
        <span className="font-medium">Design System</span>
        <span className="text-muted-foreground">Registry team</span>
      </div>
    </div>
  ),

  badge: () => (
    <div className="flex flex-wrap gap-2">
      <Badge>Stable</Badge>
      <Badge variant="secondary">Preview</Badge>
      <Badge variant="outline">Token</Badge>
      <Badge variant="destructive">Deprecated</Badge>
    </div>
  ),

  breadcrumb: () => (
    <Breadcrumb>
      <BreadcrumbList>
        <BreadcrumbItem>
          <BreadcrumbLink href="#">Registry</BreadcrumbLink>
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
  ),

  button: () => (
    <div className="flex flex-wrap gap-2">
      <Button>Continue</Button>
      <Button variant="secondary">Secondary</Button>
      <Button variant="outline">Outline</Button>
      <Button variant="ghost">Ghost</Button>
    </div>
  ),

  card: () => (
    <Card className="w-80">
      <CardHeader>
        <CardTitle>Usage</CardTitle>
      </CardHeader>
      <CardContent className="text-muted-foreground">Shared tokens across the app.</CardContent>
    </Card>
  ),

  chart: () => (
    <ChartContainer className="max-w-xl" config={{ desktop: { color: 'var(--primary)', label: 'Desktop' } }}>
      <BarChart accessibilityLayer data={MONTHS}>
        <CartesianGrid vertical={false} />
        <XAxis axisLine={false} dataKey="month" tickLine={false} tickMargin={8} />
        <ChartTooltip content={<ChartTooltipContent />} cursor={false} />
        <Bar dataKey="desktop" fill="var(--color-desktop)" radius={4} />
      </BarChart>
    </ChartContainer>
  ),

  'data-table': () => (
    <div className="w-full max-w-md rounded-lg border bg-background">
      <SimpleDataTable
        columns={[
          { accessor: 'name', header: 'Component' },
          { accessor: 'status', header: 'Status' },
        ]}
        data={[
          { id: 1, name: 'Checkbox', status: 'Stable' },
          { id: 2, name: 'Dialog', status: 'Stable' },
          { id: 3, name: 'Chart', status: 'Preview' },
        ]}
      />
    </div>
  ),

  pagination: () => (
    <Pagination>
      <PaginationContent>
        <PaginationItem>
          <PaginationPrevious href="#" />
        </PaginationItem>
        <PaginationItem>
          <PaginationLink href="#" isActive>
            1
          </PaginationLink>
        </PaginationItem>
        <PaginationItem>
          <PaginationLink href="#">2</PaginationLink>
        </PaginationItem>
        <PaginationItem>
          <PaginationEllipsis />
        </PaginationItem>
        <PaginationItem>
          <PaginationNext href="#" />
        </PaginationItem>
      </PaginationContent>
    </Pagination>
  ),

  progress: () => (
    <div className="flex w-80 flex-col gap-2">
      <div className="flex justify-between">
        <span>Uploading registry</span>
        <span className="text-muted-foreground tabular-nums">68%</span>
      </div>
      <Progress aria-label="Uploading registry" value={68} />
    </div>
  ),

  separator: () => (
    <div className="flex w-80 flex-col gap-3">
      <span>Content above</span>
      <Separator />
      <span className="text-muted-foreground">Content below</span>
    </div>
  ),

  skeleton: () => (
    <div className="flex w-80 flex-col gap-3">
      <Skeleton className="h-4 w-3/4" />
      <Skeleton className="h-4 w-1/2" />
      <Skeleton className="h-28 w-full" />
    </div>
  ),

  table: () => (
    <div className="w-full max-w-md rounded-lg border bg-background">
      <Table>
        <TableHeader>
          <TableRow>
            <TableHead>Component</TableHead>
            <TableHead>Status</TableHead>
            <TableHead className="text-right">Version</TableHead>
          </TableRow>
        </TableHeader>
        <TableBody>
          {['Checkbox', 'Dialog'].map(name => (
            <TableRow key={name}>
              <TableCell>{name}</TableCell>
              <TableCell>Stable</TableCell>
              <TableCell className="text-right tabular-nums">1.0</TableCell>
            </TableRow>
          ))}
        </TableBody>
      </Table>
    </div>
  ),
}
