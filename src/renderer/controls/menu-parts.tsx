/*
 * Builds the inner parts of a menu once for each kind of Radix menu, so that they share one look.
 * menuParts takes the kind's name and its primitives and answers components that close over both:
 * the name goes into each data-slot and picks the class for the room a submenu has, the primitives
 * do the work. The state of items and submenus stays with the library.
 */
import { CheckIcon, ChevronRightIcon, CircleIcon } from 'lucide-react'
import type { DropdownMenu } from 'radix-ui'
import type { ComponentProps } from 'react'
import { cn } from './cn.ts'
import {
  menuCheckItemClass,
  menuCheckMarkClass,
  menuItemClass,
  menuItemDestructiveClass,
  menuLabelClass,
  menuPanelClass,
  menuSeparatorClass,
  menuShortcutClass,
} from './menu-look.ts'
import { type PortalTarget, usePortalTarget } from './portal-container.tsx'

/** Each menu of the library measures its room under a name of its own. */
export const menuRoomClass = {
  'context-menu':
    'max-h-(--radix-context-menu-content-available-height) origin-(--radix-context-menu-content-transform-origin)',
  'dropdown-menu':
    'max-h-(--radix-dropdown-menu-content-available-height) origin-(--radix-dropdown-menu-content-transform-origin)',
  menubar:
    'max-h-(--radix-menubar-content-available-height) origin-(--radix-menubar-content-transform-origin)',
}

/** What the library gives all three kinds of menu alike. */
type MenuPrimitives = Pick<
  typeof DropdownMenu,
  | 'CheckboxItem'
  | 'Group'
  | 'Item'
  | 'ItemIndicator'
  | 'Label'
  | 'Portal'
  | 'RadioGroup'
  | 'RadioItem'
  | 'Separator'
  | 'Sub'
  | 'SubContent'
  | 'SubTrigger'
>

/** Everything inside a menu, in the one look that they share. */
export function menuParts(name: keyof typeof menuRoomClass, Menu: MenuPrimitives) {
  // This and the other parts are new component types on each call of menuParts. It has to be
  // called once per kind, outside of rendering; otherwise React would take them for different
  // components and build the open menu anew each time.
  function Group(props: ComponentProps<typeof Menu.Group>) {
    return <Menu.Group data-slot={`${name}-group`} {...props} />
  }

  function Item({
    className,
    variant,
    ...props
  }: ComponentProps<typeof Menu.Item> & { variant?: 'default' | 'destructive' }) {
    // The variant is taken out of the props, so it only chooses a class and doesn't reach the
    // primitive.
    return (
      <Menu.Item
        data-slot={`${name}-item`}
        className={cn(menuItemClass, variant === 'destructive' && menuItemDestructiveClass, className)}
        {...props}
      />
    )
  }

  function CheckboxItem({ children, className, ...props }: ComponentProps<typeof Menu.CheckboxItem>) {
    // The span is always there, while the indicator within it is drawn only for a checked item. As
    // the span is positioned absolutely, the text doesn't move when the mark comes and goes. The
    // room adds up: 8 pixels to the mark, 16 for it and 8 after it are the 32 of pl-8.
    return (
      <Menu.CheckboxItem
        data-slot={`${name}-checkbox-item`}
        className={cn(menuItemClass, menuCheckItemClass, className)}
        {...props}
      >
        <span className={menuCheckMarkClass}>
          <Menu.ItemIndicator>
            <CheckIcon />
          </Menu.ItemIndicator>
        </span>
        {children}
      </Menu.CheckboxItem>
    )
  }

  function RadioGroup(props: ComponentProps<typeof Menu.RadioGroup>) {
    // Holds the chosen value; the RadioItem with an equal value shows the mark.
    return <Menu.RadioGroup data-slot={`${name}-radio-group`} {...props} />
  }

  function RadioItem({ children, className, ...props }: ComponentProps<typeof Menu.RadioItem>) {
    // Built like CheckboxItem, but the mark is a filled dot of 8 pixels, centred in the same 16
    // pixel box.
    return (
      <Menu.RadioItem
        data-slot={`${name}-radio-item`}
        className={cn(menuItemClass, menuCheckItemClass, className)}
        {...props}
      >
        <span className={menuCheckMarkClass}>
          <Menu.ItemIndicator>
            <CircleIcon className="size-2 fill-current" />
          </Menu.ItemIndicator>
        </span>
        {children}
      </Menu.RadioItem>
    )
  }

  function Label({ className, ...props }: ComponentProps<typeof Menu.Label>) {
    // Has no item role, so moveAtOnce passes over it when the arrow keys or letters are used.
    return <Menu.Label data-slot={`${name}-label`} className={cn(menuLabelClass, className)} {...props} />
  }

  function Separator({ className, ...props }: ComponentProps<typeof Menu.Separator>) {
    return (
      <Menu.Separator
        data-slot={`${name}-separator`}
        className={cn(menuSeparatorClass, className)}
        {...props}
      />
    )
  }

  /** The keys that do the same, at the end of an item. */
  function Shortcut({ className, ...props }: ComponentProps<'span'>) {
    // Only shows the keys. Whoever uses it has to listen for them.
    return <span data-slot={`${name}-shortcut`} className={cn(menuShortcutClass, className)} {...props} />
  }

  function Sub(props: ComponentProps<typeof Menu.Sub>) {
    // Draws no element of its own, which is why it gets no data-slot. It holds whether the submenu
    // is open for SubTrigger and SubContent.
    return <Menu.Sub {...props} />
  }

  function SubTrigger({ children, className, ...props }: ComponentProps<typeof Menu.SubTrigger>) {
    // The background stays while the submenu is open, so the way to it can still be seen once the
    // highlight has moved on into it.
    return (
      <Menu.SubTrigger
        data-slot={`${name}-sub-trigger`}
        className={cn(menuItemClass, 'data-[state=open]:bg-accent', className)}
        {...props}
      >
        {children}
        <ChevronRightIcon className="ml-auto text-muted-foreground" />
      </Menu.SubTrigger>
    )
  }

  function SubContent({
    className,
    container,
    ...props
  }: ComponentProps<typeof Menu.SubContent> & { container?: PortalTarget }) {
    // Without the portal, the parent panel would cut the submenu off, as its class hides what
    // overflows. React events still follow the component tree through a portal, so a key pressed
    // here also reaches an onKeyDownCapture on the outer content; moveAtOnce then looks for the
    // list nearest to the focused item.
    return (
      <Menu.Portal container={usePortalTarget(container)}>
        <Menu.SubContent
          data-slot={`${name}-sub-content`}
          collisionPadding={8}
          className={cn(menuPanelClass, menuRoomClass[name], className)}
          {...props}
        />
      </Menu.Portal>
    )
  }

  return {
    CheckboxItem,
    Group,
    Item,
    Label,
    RadioGroup,
    RadioItem,
    Separator,
    Shortcut,
    Sub,
    SubContent,
    SubTrigger,
  }
}
