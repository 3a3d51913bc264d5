/*
 * Draws the menu of the registry: a way home, a search field, two fixed pages and one folding
 * group for each type of entry. The chosen page belongs to the parent, which passes it in as
 * `selection` and hears of clicks through `onSelect`; only the search text lives here. Typing
 * filters the entries through `matchingItems` but leaves the fixed pages, the group headings and
 * the total in the footer as they are.
 */
import { ChevronDownIcon, HouseIcon, PaletteIcon, SearchIcon, ShapesIcon } from 'lucide-react'
import { memo, useState } from 'react'
import { cn } from '../../controls/cn.ts'
import { Collapsible, CollapsibleContent, CollapsibleTrigger } from '../../controls/collapsible.tsx'
import { Input } from '../../controls/input.tsx'
import {
  Sidebar,
  SidebarContent,
  SidebarFooter,
  SidebarHeader,
  SidebarMenu,
  SidebarMenuButton,
  SidebarMenuItem,
} from '../../controls/sidebar.tsx'
import { REGISTRY_ITEMS } from '../registry-data.ts'
import { matchingItems, REGISTRY_SIDEBAR_GROUPS, type Selection, TOKENS_PAGE } from './registry-menu.ts'

/**
 * The sidebar is controlled: a click changes nothing here until the parent passes the new
 * `selection` back.
 */
export interface RegistrySidebarProps {
  className?: string
  /**
   * Undefined highlights Overview, `TOKENS_PAGE` highlights Design Tokens, and any other text is
   * compared with the entries' names. Names therefore have to differ from each other and from
   * `TOKENS_PAGE`, or two buttons light up for one choice.
   */
  selection: Selection
  /**
   * Called with undefined from both the heading and Overview, with `TOKENS_PAGE` or with an
   * entry's `name`, never its title. It is called again when the page already shown is clicked.
   */
  onSelect: (selection: Selection) => void
}

/** Every page of the registry by name. */
export const RegistrySidebar = memo(function RegistrySidebar({
  className,
  onSelect,
  selection,
}: RegistrySidebarProps) {
  // Kept as typed, because the field shows it; `matchingItems` trims and lower-cases its own copy.
  // Empty or blank text becomes an empty query, which every name includes, so each group then
  // lists all of its entries. A group without a match keeps its heading over an empty list.
  const [search, setSearch] = useState('')
  return (
    <Sidebar aria-label="Registry" className={className}>
      <SidebarHeader>
        <SidebarMenuButton className="font-semibold" onClick={() => onSelect(undefined)}>
          <span className="flex size-5 shrink-0 items-center justify-center rounded-md bg-sidebar-primary text-sidebar-primary-foreground">
            <ShapesIcon className="size-3" />
          </span>
          <span>Registry Starter</span>
        </SidebarMenuButton>
        <div className="relative">
          <SearchIcon className="pointer-events-none absolute top-1.5 left-2 size-4 text-muted-foreground" />
          <Input
            aria-label="Search registry menu"
            className="pl-7.5"
            placeholder="Search menu..."
            type="search"
            value={search}
            onChange={event => setSearch(event.target.value)}
          />
        </div>
      </SidebarHeader>
      <SidebarContent className="gap-2 px-2 pb-2">
        <SidebarMenu>
          <SidebarMenuItem>
            <SidebarMenuButton isActive={selection === undefined} onClick={() => onSelect(undefined)}>
              <HouseIcon />
              <span>Overview</span>
            </SidebarMenuButton>
          </SidebarMenuItem>
          <SidebarMenuItem>
            <SidebarMenuButton isActive={selection === TOKENS_PAGE} onClick={() => onSelect(TOKENS_PAGE)}>
              <PaletteIcon />
              <span>Design Tokens</span>
            </SidebarMenuButton>
          </SidebarMenuItem>
        </SidebarMenu>
        {REGISTRY_SIDEBAR_GROUPS.map(({ icon: Icon, label, type }) => (
          <Collapsible key={type} defaultOpen>
            <CollapsibleTrigger
              className={cn(
                'group focus-ring-inset flex h-7 w-full items-center gap-2 rounded-md px-2 font-medium',
                'text-sidebar-foreground/80 hover:bg-sidebar-accent [&_svg]:size-4',
              )}
            >
              <Icon />
              {label}
              <ChevronDownIcon className="ml-auto transition-transform duration-150 group-data-[state=open]:rotate-180" />
            </CollapsibleTrigger>
            <CollapsibleContent>
              <SidebarMenu className="ml-4 border-sidebar-border border-l pl-2">
                {matchingItems(type, search).map(({ name, title }) => (
                  <SidebarMenuItem key={name}>
                    <SidebarMenuButton isActive={selection === name} onClick={() => onSelect(name)}>
                      <span>{title}</span>
                    </SidebarMenuButton>
                  </SidebarMenuItem>
                ))}
              </SidebarMenu>
            </CollapsibleContent>
          </Collapsible>
        ))}
      </SidebarContent>
      <SidebarFooter className="border-sidebar-border border-t px-4 text-sidebar-foreground/70 text-xs">
        {REGISTRY_ITEMS.length} local registry items
      </SidebarFooter>
    </Sidebar>
  )
})
