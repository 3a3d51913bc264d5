import { Avatar, AvatarFallback } from '../../controls/avatar.tsx'
import { Badge } from '../../controls/badge.tsx'
import { Button } from '../../controls/button.tsx'
import { Card, CardContent, CardDescription, CardHeader, CardTitle } from '../../controls/card.tsx'
import { cn } from '../../controls/cn.ts'
import { Input } from '../../controls/input.tsx'
import type { PreviewTable } from './preview-table.ts'

const STATS = [
  ['Revenue', '$12,450'],
  ['Orders', '1,284'],
  ['Conversion', '8.2%'],
]

const BAR_HEIGHTS = [40, 65, 48, 80, 58, 92, 70]

function DashboardPreview() {
  return (
    <div className="flex w-full max-w-2xl flex-col gap-4">
      <div className="grid grid-cols-3 gap-4">
        {STATS.map(([label, value]) => (
          <Card key={label} className="gap-1 p-4">
            <span className="text-muted-foreground text-xs">{label}</span>
            <span className="font-semibold text-2xl tabular-nums">{value}</span>
          </Card>
        ))}
      </div>
      <Card>
        <CardHeader>
          <CardTitle>Overview</CardTitle>
        </CardHeader>
        <CardContent>
          <div className="flex h-32 items-end gap-3">
            {BAR_HEIGHTS.map(height => (
              <div key={height} className="flex-1 rounded-sm bg-primary" style={{ height: `${height}%` }} />
            ))}
          </div>
        </CardContent>
      </Card>
    </div>
  )
}

function StorePreview() {
  return (
    <div className="flex w-full max-w-2xl flex-col gap-4">
      <div className="flex items-center justify-between">
        <h3 className="font-semibold text-lg">Featured products</h3>
        <Button variant="outline">View all</Button>
      </div>
      <div className="grid grid-cols-3 gap-4">
        {['Fern chair', 'Linen lamp', 'Oak table'].map(name => (
          <Card key={name} className="gap-0 overflow-hidden p-0">
            <div className="h-28 bg-primary/15" />
            <div className="flex flex-col p-3">
              <span className="font-medium">{name}</span>
              <span className="text-muted-foreground">$128.00</span>
            </div>
          </Card>
        ))}
      </div>
    </div>
  )
}

export function BlankPreview() {
  return (
    <div className="flex flex-col items-center gap-3 text-center">
      <h3 className="font-semibold text-2xl">Start building</h3>
      <p className="text-muted-foreground">A blank application ready for your registry components.</p>
      <Button>Get started</Button>
    </div>
  )
}

function LoginPreview() {
  return (
    <Card className="w-80">
      <CardHeader>
        <CardTitle>Welcome back</CardTitle>
        <CardDescription>Enter your details to continue.</CardDescription>
      </CardHeader>
      <CardContent className="flex flex-col gap-3">
        <Input aria-label="Email" autoComplete="off" placeholder="Email" type="email" />
        <Input aria-label="Password" autoComplete="off" placeholder="Password" type="password" />
        <Button className="w-full">Sign in</Button>
      </CardContent>
    </Card>
  )
}

function HeroPreview() {
  return (
    <div className="flex max-w-md flex-col items-center gap-3 text-center">
      <Badge variant="secondary">New release</Badge>
      <h3 className="font-semibold text-2xl">Build beautiful products faster</h3>
      <p className="text-muted-foreground">A flexible component registry for your next idea.</p>
      <div className="flex gap-2">
        <Button>Get started</Button>
        <Button variant="outline">Learn more</Button>
      </div>
    </div>
  )
}

function BrandMark() {
  return (
    <span aria-hidden className="grid size-5 grid-cols-2 gap-0.5">
      {['primary', 'lighter', 'lightest', 'full'].map((part, index) => (
        <span key={part} className={cn('rounded-[2px] bg-primary', [1, 2].includes(index) && 'opacity-50')} />
      ))}
    </span>
  )
}

function HeaderPreview() {
  return (
    <div className="flex w-full max-w-2xl items-center gap-2 rounded-lg border bg-background px-4 py-2">
      <BrandMark />
      <span className="font-semibold">Registry</span>
      <Button className="ml-auto" size="sm" variant="ghost">
        Docs
      </Button>
      <Avatar size="sm">
        <AvatarFallback>DR</AvatarFallback>
      </Avatar>
    </div>
  )
}

function SidePreview() {
  return (
    <div className="flex h-64 w-full max-w-xl overflow-hidden rounded-lg border bg-background">
      <div className="flex w-44 flex-col gap-1 border-r bg-sidebar p-3 text-sidebar-foreground">
        <span className="px-2 pb-2 font-semibold">Registry</span>
        <span className="rounded-md bg-primary px-2 py-1 text-primary-foreground">Overview</span>
        <span className="px-2 py-1">Components</span>
        <span className="px-2 py-1">Tokens</span>
      </div>
      <div className="flex flex-1 items-center justify-center text-muted-foreground">Main content</div>
    </div>
  )
}

export function LayoutPreview() {
  return (
    <div className="flex w-full max-w-xl flex-col gap-4">
      <div className="h-40 rounded-lg bg-primary/15" />
      <div className="grid grid-cols-3 gap-4">
        {['left', 'middle', 'right'].map(tile => (
          <div key={tile} className="h-24 rounded-lg bg-muted" />
        ))}
      </div>
    </div>
  )
}

export const BLOCK_PREVIEWS: PreviewTable = { dashboard: DashboardPreview, store: StorePreview }

export const COMPONENT_PREVIEWS: PreviewTable = {
  'brand-header': HeaderPreview,
  'brand-sidebar': SidePreview,
  hero: HeroPreview,
  login: LoginPreview,
  logo: HeaderPreview,
}
