/*
 * Supplies samples of controls that the user can switch, move, scroll or pick from, in a table
 * keyed by the item names in `registry-data.ts`. The state is held in one of two ways. The
 * calendar, slider and switch have named components with `useState` and pass value and setter to
 * the control; others, such as the accordion and the tabs, give a default and let the control keep
 * track. The toast sample has no state but needs its button and its toaster mounted together. Only
 * the accordion reads the `title` that entries receive.
 */
import { GripVerticalIcon } from 'lucide-react'
import { useState } from 'react'
import { Accordion, AccordionContent, AccordionItem, AccordionTrigger } from '../../controls/accordion.tsx'
import { AspectRatio } from '../../controls/aspect-ratio.tsx'
import { Button } from '../../controls/button.tsx'
import { Calendar } from '../../controls/calendar.tsx'
import { Card } from '../../controls/card.tsx'
import {
  Carousel,
  CarouselContent,
  CarouselItem,
  CarouselNext,
  CarouselPrevious,
} from '../../controls/carousel.tsx'
import { Collapsible, CollapsibleContent, CollapsibleTrigger } from '../../controls/collapsible.tsx'
import {
  Command,
  CommandEmpty,
  CommandGroup,
  CommandInput,
  CommandItem,
  CommandList,
} from '../../controls/command.tsx'
import { ResizableHandle, ResizablePanel, ResizablePanelGroup } from '../../controls/resizable.tsx'
import { ScrollArea } from '../../controls/scroll-area.tsx'
import {
  Sidebar,
  SidebarContent,
  SidebarGroup,
  SidebarGroupLabel,
  SidebarMenu,
  SidebarMenuButton,
  SidebarMenuItem,
} from '../../controls/sidebar.tsx'
import { Slider } from '../../controls/slider.tsx'
import { Switch } from '../../controls/switch.tsx'
import { Tabs, TabsContent, TabsList, TabsTrigger } from '../../controls/tabs.tsx'
import { Toaster, toast } from '../../controls/toast.tsx'
import { Toggle } from '../../controls/toggle.tsx'
import { ToggleGroup, ToggleGroupItem } from '../../controls/toggle-group.tsx'
import type { PreviewTable } from './preview-table.ts'

/**
 * A controlled calendar: the picked day goes into `date` and comes back through `selected`.
 * `required` asks for a day to stay chosen, so clicking the selected day again should not clear
 * it.
 */
function CalendarPreview() {
  // The initial value is a function so that the current date is read once on mount. Later renders
  // keep the day the user picked.
  const [date, setDate] = useState<Date | undefined>(() => new Date())
  return (
    <div className="rounded-lg border bg-background p-2">
      <Calendar mode="single" required selected={date} onSelect={setDate} />
    </div>
  )
}

/**
 * The slider works with an array, one number for each thumb, while this component keeps a single
 * number. So `scale` is wrapped on the way in and the first element is taken on the way out:
 * `[57]` sets 57 and the text reads "57%". An empty array would fall back to 0. With `max` at 100
 * the value can be shown as a percentage without conversion.
 */
function SliderPreview() {
  const [scale, setScale] = useState(42)
  return (
    <div className="flex w-72 flex-col gap-3">
      <div className="flex justify-between">
        <span>Scale</span>
        <span className="text-muted-foreground tabular-nums">{scale}%</span>
      </div>
      <Slider
        aria-label="Scale"
        max={100}
        step={1}
        value={[scale]}
        onValueChange={([value = 0]) => setScale(value)}
      />
    </div>
  )
}

/**
 * Switch and text both read `isOn`, so they cannot disagree. The label encloses them, which makes
 * the text clickable too.
 */
function SwitchPreview() {
  const [isOn, setIsOn] = useState(true)
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the switch is its control
    <label className="flex items-center gap-2">
      <Switch checked={isOn} onCheckedChange={setIsOn} />
      <span>Email notifications {isOn ? 'on' : 'off'}</span>
    </label>
  )
}

/**
 * Ties the toast to its toaster: the same value must be given as `toasterId` when showing and as
 * `id` on the `Toaster`. If the two differ, the message does not appear in this preview.
 */
const TOASTER_ID = 'registry-preview'
/**
 * Gaps in pixels. Left and right add up to 12 + 12 = 24, the amount the toaster's width subtracts
 * in `calc(100% - 24px)`, so change them together. In a box 300px wide the toaster gets 276px. The
 * same gaps are passed for narrow screens as `mobileOffset`.
 */
const TOAST_EDGES = { left: 12, right: 12, top: 12 }

/**
 * The toaster is rendered beside the button from the start, because a toast needs a mounted
 * toaster to show it.
 */
function ToastPreview() {
  return (
    <>
      <Button onClick={() => toast.success('Registry item saved', { toasterId: TOASTER_ID })}>
        Show toast
      </Button>
      <Toaster
        containerAriaLabel="Preview notifications"
        id={TOASTER_ID}
        mobileOffset={TOAST_EDGES}
        offset={TOAST_EDGES}
        position="top-center"
        style={{ width: 'calc(100% - 24px)' }}
        toastOptions={{ className: 'w-full!' }}
      />
    </>
  )
}

/**
 * The scroll area turns these into seven lines such as "Colors synced" and adds "Registry ready",
 * eight in all. The lines serve as React keys, so the names must be distinct. There have to be
 * enough to overflow: at Tailwind's default scale the seven gaps and the padding alone take 84 +
 * 32 = 116 of the 160 pixels of height.
 */
const SYNCED = ['Colors', 'Spacing', 'Typography', 'Checkbox', 'Dialog', 'Table', 'Chart']

/** Entries that hold a state of their own. */
export const STATE_PREVIEWS: PreviewTable = {
  // Starts with the "overview" section open, since `defaultValue` matches that item's `value`.
  // `type="single"` allows one open section at a time, and `collapsible` lets that one be closed
  // as well. A title of "Dialog" would read "What is Dialog?".
  accordion: ({ title }) => (
    <Accordion className="w-80" collapsible defaultValue="overview" type="single">
      <AccordionItem value="overview">
        <AccordionTrigger>What is {title}?</AccordionTrigger>
        <AccordionContent>A reusable, accessible primitive from the registry.</AccordionContent>
      </AccordionItem>
      <AccordionItem value="usage">
        <AccordionTrigger>Where is it used?</AccordionTrigger>
        <AccordionContent>Compose it with the rest of the local design system.</AccordionContent>
      </AccordionItem>
    </Accordion>
  ),

  calendar: CalendarPreview,

  // With `loop` on, going forward from "Patterns" leads back to "Tokens". Each word is the slide's
  // key, label and text at once, so the words must differ. The side margin leaves room beside the
  // slides.
  carousel: () => (
    <Carousel aria-label="Slides" className="mx-12 w-64" opts={{ loop: true }}>
      <CarouselContent>
        {['Tokens', 'Components', 'Patterns'].map(word => (
          <CarouselItem key={word} aria-label={word}>
            <Card className="p-2">
              <AspectRatio className="flex items-center justify-center font-medium" ratio={16 / 9}>
                {word}
              </AspectRatio>
            </Card>
          </CarouselItem>
        ))}
      </CarouselContent>
      <CarouselPrevious />
      <CarouselNext />
    </Carousel>
  ),

  // `defaultOpen` sets only the first state; after that the control flips itself when the button
  // is pressed.
  collapsible: () => (
    <Collapsible className="flex w-72 flex-col items-start" defaultOpen>
      <CollapsibleTrigger asChild>
        <Button variant="outline">Toggle details</Button>
      </CollapsibleTrigger>
      <CollapsibleContent className="w-full">
        <div className="mt-3 rounded-lg border bg-background p-3">
          Progressive disclosure keeps the interface focused.
        </div>
      </CollapsibleContent>
    </Collapsible>
  ),

  // Typed text is matched against each item's `value`: "che" leaves Checkbox, and "xyz" matches
  // nothing, so the `CommandEmpty` text appears.
  command: () => (
    <Command className="h-52 w-80 border" label="Components">
      <CommandInput placeholder="Search components..." />
      <CommandList>
        <CommandEmpty>No component found.</CommandEmpty>
        <CommandGroup heading="Registry">
          <CommandItem value="button">Button</CommandItem>
          <CommandItem value="checkbox">Checkbox</CommandItem>
          <CommandItem value="dialog">Dialog</CommandItem>
        </CommandGroup>
      </CommandList>
    </Command>
  ),

  // The starting sizes must add up to the whole: 35% + 65% = 100%. The `!` classes are marked
  // important so that they win over sizes the group may set inline. The grip is positioned
  // absolutely on the middle of the handle, so it adds no width between the panels.
  resizable: () => (
    <ResizablePanelGroup
      className="h-48! w-full! max-w-xl rounded-lg border bg-background"
      orientation="horizontal"
    >
      <ResizablePanel className="flex items-center justify-center" defaultSize="35%">
        Navigation
      </ResizablePanel>
      <ResizableHandle>
        <span className="absolute top-1/2 left-1/2 z-10 flex h-5 w-3 -translate-x-1/2 -translate-y-1/2 items-center justify-center rounded-sm border bg-background">
          <GripVerticalIcon className="size-2.5" />
        </span>
      </ResizableHandle>
      <ResizablePanel className="flex items-center justify-center" defaultSize="65%">
        Main content
      </ResizablePanel>
    </ResizablePanelGroup>
  ),

  'scroll-area': () => (
    <ScrollArea className="h-40 w-64 rounded-lg border bg-background">
      <ul className="flex flex-col gap-3 p-4">
        {[...SYNCED.map(name => `${name} synced`), 'Registry ready'].map(line => (
          <li key={line} className="flex items-center gap-2">
            <span className="size-1.5 rounded-full bg-primary" />
            {line}
          </li>
        ))}
      </ul>
    </ScrollArea>
  ),

  // The active mark comes from a fixed comparison with "Overview". There is no state behind it, so
  // clicking another entry does not move the mark.
  sidebar: () => (
    <Sidebar aria-label="Preview" className="h-56 w-56 rounded-lg border">
      <SidebarContent>
        <SidebarGroup>
          <SidebarGroupLabel>Registry</SidebarGroupLabel>
          <SidebarMenu>
            {['Overview', 'Tokens', 'Components'].map(name => (
              <SidebarMenuItem key={name}>
                <SidebarMenuButton isActive={name === 'Overview'}>{name}</SidebarMenuButton>
              </SidebarMenuItem>
            ))}
          </SidebarMenu>
        </SidebarGroup>
      </SidebarContent>
    </Sidebar>
  ),

  slider: SliderPreview,

  sonner: ToastPreview,

  switch: SwitchPreview,

  // Trigger and content are paired by equal `value` strings, and `defaultValue` must be one of
  // them. A mismatch would leave a tab without its panel.
  tabs: () => (
    <Tabs className="w-80" defaultValue="preview">
      <TabsList>
        <TabsTrigger value="preview">Preview</TabsTrigger>
        <TabsTrigger value="code">Code</TabsTrigger>
      </TabsList>
      <TabsContent className="rounded-lg border bg-background p-4" value="preview">
        A layered section of content.
      </TabsContent>
      <TabsContent className="rounded-lg bg-muted p-4 font-mono" value="code">
        registry/tabs
      </TabsContent>
    </Tabs>
  ),

  // Given no pressed state, so it starts off and keeps its own state from then on.
  toggle: () => (
    <Toggle aria-label="Toggle emphasis" variant="outline">
      Bold
    </Toggle>
  ),

  'toggle-group': () => (
    <ToggleGroup aria-label="Alignment" defaultValue={['center']} type="multiple" variant="outline">
      <ToggleGroupItem value="left">Left</ToggleGroupItem>
      <ToggleGroupItem value="center">Center</ToggleGroupItem>
      <ToggleGroupItem value="right">Right</ToggleGroupItem>
    </ToggleGroup>
  ),
}
