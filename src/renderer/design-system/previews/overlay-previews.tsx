/*
 * Supplies a small working sample for controls that open something over or beside their trigger,
 * in a table keyed by the item names in `registry-data.ts`. Most entries are inline arrow
 * components that pass no `open` prop, so opening and closing is left to the control. The dropdown
 * menu, menubar and navigation menu have named components, and of these the dropdown alone holds
 * React state. The table's type lets each entry receive a `title`, but the samples here ignore it
 * and use fixed texts.
 */
import { type ReactNode, useState } from 'react'
import {
  AlertDialog,
  AlertDialogAction,
  AlertDialogContent,
  AlertDialogDescription,
  AlertDialogFooter,
  AlertDialogHeader,
  AlertDialogTitle,
  AlertDialogTrigger,
} from '../../controls/alert-dialog.tsx'
import { Button } from '../../controls/button.tsx'
import {
  ContextMenu,
  ContextMenuContent,
  ContextMenuItem,
  ContextMenuTrigger,
} from '../../controls/context-menu.tsx'
import { DatePicker } from '../../controls/date-picker.tsx'
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogHeader,
  DialogTitle,
  DialogTrigger,
} from '../../controls/dialog.tsx'
import {
  Drawer,
  DrawerClose,
  DrawerContent,
  DrawerDescription,
  DrawerFooter,
  DrawerHeader,
  DrawerTitle,
  DrawerTrigger,
} from '../../controls/drawer.tsx'
import {
  DropdownMenu,
  DropdownMenuCheckboxItem,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuLabel,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from '../../controls/dropdown-menu.tsx'
import { HoverCard, HoverCardContent, HoverCardTrigger } from '../../controls/hover-card.tsx'
import {
  Menubar,
  MenubarContent,
  MenubarItem,
  MenubarMenu,
  MenubarSeparator,
  MenubarTrigger,
} from '../../controls/menubar.tsx'
import {
  NavigationMenu,
  NavigationMenuContent,
  NavigationMenuItem,
  NavigationMenuLink,
  NavigationMenuList,
  NavigationMenuTrigger,
} from '../../controls/navigation-menu.tsx'
import { Popover, PopoverContent, PopoverTrigger } from '../../controls/popover.tsx'
import {
  Sheet,
  SheetContent,
  SheetDescription,
  SheetHeader,
  SheetTitle,
  SheetTrigger,
} from '../../controls/sheet.tsx'
import { Switch } from '../../controls/switch.tsx'
import { Tooltip, TooltipContent, TooltipTrigger } from '../../controls/tooltip.tsx'
import { NamedField } from './input-previews.tsx'
import type { PreviewTable } from './preview-table.ts'

/**
 * A plain function that is called inside JSX, not a component, so the `Button` element itself
 * becomes the direct child of the trigger. Triggers with `asChild` hand their handlers and ARIA
 * attributes to that one child. Turning this into a component that does not pass such props on
 * would leave a button that opens nothing.
 */
const outlineButton = (label: ReactNode) => <Button variant="outline">{label}</Button>

/**
 * The state sits here and not inside the menu's content, so the "Show archived" mark is kept when
 * the menu closes and opens again. It is lost once the preview itself is unmounted.
 */
function DropdownMenuPreview() {
  // Starts unchecked. The setter is passed straight to the item and takes the new value it
  // reports, so nothing is toggled by hand: the first choice reports `true`, the next `false`.
  const [showsArchived, setShowsArchived] = useState(false)
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>{outlineButton('Component actions')}</DropdownMenuTrigger>
      <DropdownMenuContent>
        <DropdownMenuLabel>Registry item</DropdownMenuLabel>
        <DropdownMenuSeparator />
        <DropdownMenuItem>Open preview</DropdownMenuItem>
        <DropdownMenuItem>Copy command</DropdownMenuItem>
        <DropdownMenuCheckboxItem checked={showsArchived} onCheckedChange={setShowsArchived}>
          Show archived
        </DropdownMenuCheckboxItem>
      </DropdownMenuContent>
    </DropdownMenu>
  )
}

/**
 * Both menus sit under one `Menubar`, which is what makes them a single bar and not two separate
 * dropdowns. The items carry no handlers, so choosing one has no effect outside the menu.
 */
function MenubarPreview() {
  return (
    <Menubar>
      <MenubarMenu>
        <MenubarTrigger>File</MenubarTrigger>
        <MenubarContent>
          <MenubarItem>New item</MenubarItem>
          <MenubarItem>Open registry</MenubarItem>
          <MenubarSeparator />
          <MenubarItem>Export</MenubarItem>
        </MenubarContent>
      </MenubarMenu>
      <MenubarMenu>
        <MenubarTrigger>View</MenubarTrigger>
        <MenubarContent>
          <MenubarItem>Preview</MenubarItem>
          <MenubarItem>Tokens</MenubarItem>
        </MenubarContent>
      </MenubarMenu>
    </Menubar>
  )
}

/**
 * Shows the two forms an item can take: "Components" pairs a trigger with a panel of links, while
 * "Tokens" is a bare link with nothing to open. The `#` targets give the anchors an `href`, which
 * they need for keyboard focus, without naming a real page.
 */
function NavigationMenuPreview() {
  return (
    <NavigationMenu>
      <NavigationMenuList>
        <NavigationMenuItem>
          <NavigationMenuTrigger>Components</NavigationMenuTrigger>
          <NavigationMenuContent>
            <NavigationMenuLink href="#">UI primitives</NavigationMenuLink>
            <NavigationMenuLink href="#">Composite components</NavigationMenuLink>
          </NavigationMenuContent>
        </NavigationMenuItem>
        <NavigationMenuItem>
          <NavigationMenuLink href="#">Tokens</NavigationMenuLink>
        </NavigationMenuItem>
      </NavigationMenuList>
    </NavigationMenu>
  )
}

/** Entries that open something. It opens in the preview's own box. */
export const OVERLAY_PREVIEWS: PreviewTable = {
  'alert-dialog': () => (
    <AlertDialog>
      <AlertDialogTrigger asChild>{outlineButton('Remove registry item')}</AlertDialogTrigger>
      <AlertDialogContent>
        <AlertDialogHeader>
          <AlertDialogTitle>Remove this item?</AlertDialogTitle>
          <AlertDialogDescription>
            This action removes the item from your local registry preview.
          </AlertDialogDescription>
        </AlertDialogHeader>
        <AlertDialogFooter>
          <AlertDialogAction>Continue</AlertDialogAction>
        </AlertDialogFooter>
      </AlertDialogContent>
    </AlertDialog>
  ),

  'context-menu': () => (
    <ContextMenu>
      <ContextMenuTrigger className="flex h-36 w-72 items-center justify-center rounded-lg border border-dashed text-muted-foreground">
        Right-click this surface
      </ContextMenuTrigger>
      <ContextMenuContent>
        <ContextMenuItem>Duplicate</ContextMenuItem>
        <ContextMenuItem>Rename</ContextMenuItem>
        <ContextMenuItem>Archive</ContextMenuItem>
      </ContextMenuContent>
    </ContextMenu>
  ),

  // At the top, where its calendar has room below it.
  'date-picker': () => <DatePicker className="self-start" />,

  // Uses the default button variant, so it writes the `Button` out where other entries call
  // `outlineButton`. The button must stay the single direct child of the `asChild` trigger. The
  // title gives the dialog its accessible name, so keep one when changing the content.
  dialog: () => (
    <Dialog>
      <DialogTrigger asChild>
        <Button>Open dialog</Button>
      </DialogTrigger>
      <DialogContent>
        <DialogHeader>
          <DialogTitle>Registry Dialog</DialogTitle>
          <DialogDescription>A focused surface for important content.</DialogDescription>
        </DialogHeader>
      </DialogContent>
    </Dialog>
  ),

  // `asChild` is used twice, once on the button that opens the drawer and once on the one that
  // closes it. "Add component" stands outside `DrawerClose` and has no handler, so pressing it
  // leaves the drawer open.
  drawer: () => (
    <Drawer>
      <DrawerTrigger asChild>{outlineButton('Open drawer')}</DrawerTrigger>
      <DrawerContent>
        <DrawerHeader>
          <DrawerTitle>Component details</DrawerTitle>
          <DrawerDescription>Review the selected registry item before adding it.</DrawerDescription>
        </DrawerHeader>
        <DrawerFooter>
          <Button>Add component</Button>
          <DrawerClose asChild>{outlineButton('Close')}</DrawerClose>
        </DrawerFooter>
      </DrawerContent>
    </Drawer>
  ),

  'dropdown-menu': DropdownMenuPreview,

  'hover-card': () => (
    <HoverCard>
      <HoverCardTrigger asChild>
        <Button variant="link">Hover over registry starter</Button>
      </HoverCardTrigger>
      <HoverCardContent>
        <p className="font-semibold">Registry Starter</p>
        <p className="text-muted-foreground">A local catalog for your design tokens and components.</p>
      </HoverCardContent>
    </HoverCard>
  ),

  menubar: MenubarPreview,

  'navigation-menu': NavigationMenuPreview,

  // The panel has no title part of its own, so `aria-label` repeats the heading's text to name it.
  // The label wraps the switch, which makes a click on "Compact spacing" toggle it.
  // `defaultChecked` only sets the starting state; the switch then keeps its own, and nothing here
  // reads it.
  popover: () => (
    <Popover>
      <PopoverTrigger asChild>{outlineButton('Open popover')}</PopoverTrigger>
      <PopoverContent aria-label="Quick settings" className="flex flex-col gap-2">
        <h4 className="font-medium">Quick settings</h4>
        <p className="text-muted-foreground">Configure this component preview.</p>
        {/* biome-ignore lint/a11y/noLabelWithoutControl: the switch is its control */}
        <label className="flex items-center justify-between">
          Compact spacing
          <Switch defaultChecked />
        </label>
      </PopoverContent>
    </Popover>
  ),

  // The field starts with "Checkbox" and is not controlled from here, so edits go nowhere else.
  // Its `id` is a fixed string and must stay different from the ids of other fields shown in the
  // same document.
  sheet: () => (
    <Sheet>
      <SheetTrigger asChild>{outlineButton('Open sheet')}</SheetTrigger>
      <SheetContent>
        <SheetHeader>
          <SheetTitle>Component settings</SheetTitle>
          <SheetDescription>Adjust the selected registry item.</SheetDescription>
        </SheetHeader>
        <NamedField className="w-full" defaultValue="Checkbox" id="sheet-name" label="Display name" />
      </SheetContent>
    </Sheet>
  ),

  // No tooltip provider is mounted here. If `Tooltip` relies on one, it has to come from the
  // control itself or from above the preview.
  tooltip: () => (
    <Tooltip>
      <TooltipTrigger asChild>{outlineButton('Hover me')}</TooltipTrigger>
      <TooltipContent>Helpful context</TooltipContent>
    </Tooltip>
  ),
}
