import { useState } from 'react'
import {
  GeoShapeGeoStyle,
  type TLUiToolItem,
  TldrawUiButtonIcon,
  TldrawUiKbd,
  TldrawUiToolbarButton,
  ToolbarItem,
  useContainer,
  useEditor,
  useMenuIsOpen,
  useTools,
  useTranslation,
  useValue,
} from 'tldraw'
import { cn } from '../../controls/cn.ts'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSub,
  DropdownMenuSubContent,
  DropdownMenuSubTrigger,
  DropdownMenuTrigger,
} from '../../controls/dropdown-menu.tsx'
import type { ToolbarCategory } from './toolbar-categories.ts'

/** One entry of the toolbar: a plain button for a single tool, else the active one and a menu with all. */
export function ToolbarCategoryMenu({ defaultTool, id, tools: toolIds }: ToolbarCategory) {
  const editor = useEditor()
  const registry = useTools()
  const msg = useTranslation()
  const currentId = useValue('current tool', () => editor.getCurrentToolId(), [editor])
  const geo = useValue('current geo', () => editor.getSharedStyles().getAsKnownValue(GeoShapeGeoStyle), [
    editor,
  ])
  const tools = toolIds.flatMap(toolId => registry[toolId] ?? [])
  const activeId = tools.find(tool =>
    tool.meta?.geo ? currentId === 'geo' && tool.meta.geo === geo : currentId === tool.id,
  )?.id
  /** Stays marked while the menu is open, though opening it may end the tool. */
  const [openedWith, setOpenedWith] = useState<string>()
  const [isOpen, setIsOpen] = useMenuIsOpen(`canvas toolbar category ${id}`, open =>
    setOpenedWith(open ? activeId : undefined),
  )

  const [only, ...others] = tools
  if (only && others.length === 0 && only.id === defaultTool) return <ToolbarItem tool={only.id} />
  const markedId = activeId ?? openedWith
  const shown = registry[markedId ?? defaultTool] ?? only
  if (!shown) return null
  const label = msg(shown.label)
  return (
    // The number keys press plain buttons of the toolbar; what stands in a box of its own has none.
    <div className="tlui-popover">
      <DropdownMenu modal={false} open={isOpen} onOpenChange={setIsOpen}>
        <DropdownMenuTrigger asChild>
          <TldrawUiToolbarButton
            type="tool"
            aria-pressed={markedId !== undefined}
            data-value={shown.id}
            isActive={markedId !== undefined}
            title={label}
          >
            <TldrawUiButtonIcon icon={shown.icon} />
          </TldrawUiToolbarButton>
        </DropdownMenuTrigger>
        <DropdownMenuContent
          aria-label={label}
          className={cn('canvas-toolbar-menu', `canvas-toolbar-menu--${id}`)}
          side="top"
          sideOffset={6}
          // Whoever has chosen a tool wants to use it, and may be writing with it by now.
          onCloseAutoFocus={event => event.preventDefault()}
        >
          {tools.map(tool => (
            <ToolbarCategoryMenuItem key={tool.id} isSelected={tool.id === markedId} tool={tool} />
          ))}
        </DropdownMenuContent>
      </DropdownMenu>
    </div>
  )
}

/** The tools that stand behind one of the list, in a menu of their own. */
const submenuOf = ({ meta }: TLUiToolItem): string[] => (meta?.submenuToolIds as string[] | undefined) ?? []

function ToolbarCategoryMenuItem({ isSelected, tool }: { isSelected: boolean; tool: TLUiToolItem }) {
  const msg = useTranslation()
  const container = useContainer()
  const registry = useTools()
  const submenu = submenuOf(tool).flatMap(id => registry[id] ?? [])
  if (submenu.length > 0) {
    return (
      <DropdownMenuSub>
        <DropdownMenuSubTrigger>
          <TldrawUiButtonIcon icon={tool.icon} />
          {msg(tool.label)}
        </DropdownMenuSubTrigger>
        <DropdownMenuSubContent className="canvas-toolbar-menu">
          {submenu.map(item => (
            <ToolbarCategoryMenuItem key={item.id} isSelected={false} tool={item} />
          ))}
        </DropdownMenuSubContent>
      </DropdownMenuSub>
    )
  }
  return (
    <DropdownMenuItem
      aria-current={isSelected || undefined}
      onSelect={() => {
        tool.onSelect('toolbar')
        // Not only when the menu has faded: the next key is meant for the canvas.
        container.focus({ preventScroll: true })
      }}
    >
      <TldrawUiButtonIcon icon={tool.icon} />
      <span className="flex-1">{msg(tool.label)}</span>
      {tool.kbd && <TldrawUiKbd visibleOnMobileLayout>{tool.kbd}</TldrawUiKbd>}
    </DropdownMenuItem>
  )
}
