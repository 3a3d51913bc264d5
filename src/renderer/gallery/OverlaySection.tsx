/*
 * Renders the gallery's section of controls that open above the page: dialogs, drawers, menus, a
 * select, a tooltip and the like. Overlays holds the triggers with their panels and is mounted
 * twice, first with no provider around it and then under PortalContainerProvider, which is given
 * the bordered box. The box reaches the provider through state, so the second mount gets its
 * element on the render after the div has been attached. The command dialog stands apart and
 * appears in the window row alone. Toasts are fired by plain calls on toast and need the Toaster
 * that Gallery renders beside the sections.
 */
import { CopyIcon, PencilIcon, TrashIcon } from 'lucide-react'
import { useState } from 'react'
import {
  AlertDialog,
  AlertDialogAction,
  AlertDialogCancel,
  AlertDialogContent,
  AlertDialogDescription,
  AlertDialogFooter,
  AlertDialogHeader,
  AlertDialogTitle,
  AlertDialogTrigger,
} from '../controls/alert-dialog.tsx'
import { Button } from '../controls/button.tsx'
import { CommandDialog, CommandGroup, CommandInput, CommandItem, CommandList } from '../controls/command.tsx'
import {
  ContextMenu,
  ContextMenuContent,
  ContextMenuItem,
  ContextMenuSeparator,
  ContextMenuTrigger,
} from '../controls/context-menu.tsx'
import {
  Dialog,
  DialogClose,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
  DialogTrigger,
} from '../controls/dialog.tsx'
import {
  Drawer,
  DrawerClose,
  DrawerContent,
  DrawerDescription,
  DrawerFooter,
  DrawerHeader,
  DrawerTitle,
  DrawerTrigger,
} from '../controls/drawer.tsx'
import {
  DropdownMenu,
  DropdownMenuCheckboxItem,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuLabel,
  DropdownMenuSeparator,
  DropdownMenuShortcut,
  DropdownMenuSub,
  DropdownMenuSubContent,
  DropdownMenuSubTrigger,
  DropdownMenuTrigger,
} from '../controls/dropdown-menu.tsx'
import { HoverCard, HoverCardContent, HoverCardTrigger } from '../controls/hover-card.tsx'
import { Input } from '../controls/input.tsx'
import { Popover, PopoverContent, PopoverTrigger } from '../controls/popover.tsx'
import { PortalContainerProvider } from '../controls/portal-container.tsx'
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from '../controls/select.tsx'
import {
  Sheet,
  SheetContent,
  SheetDescription,
  SheetHeader,
  SheetTitle,
  SheetTrigger,
} from '../controls/sheet.tsx'
import { toast } from '../controls/toast.tsx'
import { Tooltip, TooltipContent, TooltipTrigger } from '../controls/tooltip.tsx'
import { Preview, Row, Section } from './Section.tsx'

/**
 * Opens its dialog from a plain button through state, where the overlays below use trigger
 * components inside their roots. The button sets the state to true, and setOpen is also what the
 * dialog calls when it wants to change, so closing from inside ends up in the same place.
 */
function CommandDialogButton() {
  // The dialog is controlled and shows what this value says. Without onOpenChange it would stay
  // open after the first click, because nothing else here sets the value back to false.
  const [open, setOpen] = useState(false)
  // A fragment keeps the button a direct child of the flex strip in Row, so it wraps and is spaced
  // like the buttons beside it.
  return (
    <>
      <Button variant="outline" onClick={() => setOpen(true)}>
        Command dialog
      </Button>
      <CommandDialog open={open} onOpenChange={setOpen}>
        <CommandInput placeholder="Search…" />
        <CommandList>
          <CommandGroup heading="Commands">
            <CommandItem>New document</CommandItem>
            <CommandItem>New canvas</CommandItem>
          </CommandGroup>
        </CommandList>
      </CommandDialog>
    </>
  )
}

/** Everything that opens over the page; shown twice, over the window and inside a box. */
function Overlays() {
  // The checkbox item is controlled, so its tick moves because onCheckedChange feeds this state.
  // Held outside the menu content, the choice is still there when the menu is opened again. The
  // two mounts of Overlays have a state each: ticking the item in the window row leaves the one in
  // the box as it was.
  const [archived, setArchived] = useState(false)
  // The fragment makes the triggers flex items of whatever holds them: the strip of Row in the
  // first use, the overlay-box div in the second. With asChild the Button itself becomes the
  // trigger, which avoids a button nested in another. No root here gets an open prop, so open
  // state is left to the controls. The select starts at "comfortable" and has a value to show
  // before anything is chosen.
  return (
    <>
      <Dialog>
        <DialogTrigger asChild>
          <Button variant="outline">Dialog</Button>
        </DialogTrigger>
        <DialogContent>
          <DialogHeader>
            <DialogTitle>Rename workspace</DialogTitle>
            <DialogDescription>The folder on disk keeps its name.</DialogDescription>
          </DialogHeader>
          <Input aria-label="Workspace name" defaultValue="Quarterly review" />
          <DialogFooter>
            <DialogClose asChild>
              <Button variant="outline">Cancel</Button>
            </DialogClose>
            <Button>Rename</Button>
          </DialogFooter>
        </DialogContent>
      </Dialog>
      <AlertDialog>
        <AlertDialogTrigger asChild>
          <Button variant="outline">Alert dialog</Button>
        </AlertDialogTrigger>
        <AlertDialogContent>
          <AlertDialogHeader>
            <AlertDialogTitle>Delete this document?</AlertDialogTitle>
            <AlertDialogDescription>It moves to the trash.</AlertDialogDescription>
          </AlertDialogHeader>
          <AlertDialogFooter>
            <AlertDialogCancel>Cancel</AlertDialogCancel>
            <AlertDialogAction variant="destructive">Delete</AlertDialogAction>
          </AlertDialogFooter>
        </AlertDialogContent>
      </AlertDialog>
      <Sheet>
        <SheetTrigger asChild>
          <Button variant="outline">Sheet</Button>
        </SheetTrigger>
        <SheetContent>
          <SheetHeader>
            <SheetTitle>Component settings</SheetTitle>
            <SheetDescription>Adjust the selected registry item.</SheetDescription>
          </SheetHeader>
        </SheetContent>
      </Sheet>
      <Drawer>
        <DrawerTrigger asChild>
          <Button variant="outline">Drawer</Button>
        </DrawerTrigger>
        <DrawerContent>
          <DrawerHeader>
            <DrawerTitle>Component details</DrawerTitle>
            <DrawerDescription>Review the selected item before adding it.</DrawerDescription>
          </DrawerHeader>
          <DrawerFooter>
            <Button>Add component</Button>
            <DrawerClose asChild>
              <Button variant="outline">Close</Button>
            </DrawerClose>
          </DrawerFooter>
        </DrawerContent>
      </Drawer>
      <Popover>
        <PopoverTrigger asChild>
          <Button variant="outline">Popover</Button>
        </PopoverTrigger>
        <PopoverContent aria-label="Quick settings">Configure this preview.</PopoverContent>
      </Popover>
      <DropdownMenu>
        <DropdownMenuTrigger asChild>
          <Button variant="outline">Dropdown menu</Button>
        </DropdownMenuTrigger>
        <DropdownMenuContent align="start">
          <DropdownMenuLabel>Document</DropdownMenuLabel>
          <DropdownMenuItem>
            <PencilIcon />
            Rename
            <DropdownMenuShortcut>F2</DropdownMenuShortcut>
          </DropdownMenuItem>
          <DropdownMenuItem disabled>
            <CopyIcon />
            Duplicate
          </DropdownMenuItem>
          <DropdownMenuSub>
            <DropdownMenuSubTrigger>Export</DropdownMenuSubTrigger>
            <DropdownMenuSubContent>
              <DropdownMenuItem>PDF</DropdownMenuItem>
              <DropdownMenuItem>Markdown</DropdownMenuItem>
            </DropdownMenuSubContent>
          </DropdownMenuSub>
          <DropdownMenuCheckboxItem checked={archived} onCheckedChange={setArchived}>
            Show archived
          </DropdownMenuCheckboxItem>
          <DropdownMenuSeparator />
          <DropdownMenuItem variant="destructive">
            <TrashIcon />
            Delete
          </DropdownMenuItem>
        </DropdownMenuContent>
      </DropdownMenu>
      <Select defaultValue="comfortable">
        <SelectTrigger aria-label="Overlay select">
          <SelectValue />
        </SelectTrigger>
        <SelectContent>
          <SelectItem value="compact">Compact</SelectItem>
          <SelectItem value="comfortable">Comfortable</SelectItem>
        </SelectContent>
      </Select>
      <Tooltip>
        <TooltipTrigger asChild>
          <Button variant="outline">Tooltip</Button>
        </TooltipTrigger>
        <TooltipContent>Helpful context</TooltipContent>
      </Tooltip>
      <HoverCard>
        <HoverCardTrigger asChild>
          <Button variant="link">Hover card</Button>
        </HoverCardTrigger>
        <HoverCardContent>A local catalog for your design tokens.</HoverCardContent>
      </HoverCard>
      <ContextMenu>
        <ContextMenuTrigger className="rounded-md border border-dashed px-3 py-1">
          Right-click
        </ContextMenuTrigger>
        <ContextMenuContent>
          <ContextMenuItem>Duplicate</ContextMenuItem>
          <ContextMenuItem>Rename</ContextMenuItem>
          <ContextMenuSeparator />
          <ContextMenuItem>Archive</ContextMenuItem>
        </ContextMenuContent>
      </ContextMenu>
    </>
  )
}

/**
 * Puts the same overlays in two settings, so that a difference between them comes from the
 * container and not from the content. The menus row takes its content from the catalogue through
 * Preview, which throws for a name it does not find; renaming menubar or navigation-menu there
 * stops this section from rendering instead of leaving a gap.
 */
export function OverlaySection() {
  // Kept in state and not in a ref object, because filling a ref object causes no render. The
  // first render passes null to the provider; React then calls setBox with the div, and the render
  // that follows passes the element. The setter keeps its identity between renders, so React
  // leaves the ref attached, whereas an inline arrow would be called with null and the element
  // again after each render.
  const [box, setBox] = useState<HTMLElement | null>(null)
  // The box is positioned and hides its overflow, so panels placed absolutely within it are
  // measured from its edges and cut off there. Its minimum height leaves them room to open, and
  // content-start keeps the wrapped triggers together at the top instead of spreading their lines
  // over that height.
  return (
    <Section title="Overlays">
      <Row name="over the window">
        <Overlays />
        <CommandDialogButton />
      </Row>
      <Row name="inside a box">
        <div
          ref={setBox}
          data-testid="overlay-box"
          className="relative flex min-h-80 w-full flex-wrap content-start items-center gap-3 overflow-hidden rounded-lg border p-4"
        >
          <PortalContainerProvider container={box}>
            <Overlays />
          </PortalContainerProvider>
        </div>
      </Row>
      <Row name="Menus">
        <Preview name="menubar" />
        <Preview name="navigation-menu" />
      </Row>
      <Row name="Toast">
        <Button variant="outline" onClick={() => toast('Document renamed')}>
          Plain
        </Button>
        <Button
          variant="outline"
          onClick={() =>
            toast.error('The file could not be saved.', {
              description: 'The disk is full.',
              action: { label: 'Retry', onClick: () => {} },
            })
          }
        >
          Error
        </Button>
      </Row>
    </Section>
  )
}
