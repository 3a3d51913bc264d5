import { useState } from 'react'
import {
  GeoShapeGeoStyle,
  type TLUiToolItem,
  TldrawUiButtonIcon,
  TldrawUiKbd,
  TldrawUiPopover,
  TldrawUiPopoverContent,
  TldrawUiPopoverTrigger,
  TldrawUiToolbarButton,
  ToolbarItem,
  tlmenus,
  useEditor,
  useTools,
  useTranslation,
  useValue,
} from 'tldraw'
import { cn } from '../../controls/cn.ts'
import type { ToolbarCategory } from './toolbar-categories.ts'

/** One entry of the toolbar: a plain button for a single tool, else the active one and a menu with all. */
export function ToolbarCategoryMenu({ defaultTool, id, tools: toolIds }: ToolbarCategory) {
  const editor = useEditor()
  const registry = useTools()
  const msg = useTranslation()
  const tools = toolIds.flatMap(toolId => registry[toolId] ?? [])
  const activeId = useValue('active tool', () => {
    const currentId = editor.getCurrentToolId()
    const geo = currentId === 'geo' && editor.getStyleForNextShape(GeoShapeGeoStyle)
    return tools.find(tool => (geo ? tool.meta?.geo === geo : tool.id === currentId))?.id
  }, [editor, tools])
  const [isOpen, setIsOpen] = useState(false)
  /** Stays marked while the menu is open, though opening it may end the tool. */
  const [openedWith, setOpenedWith] = useState<string>()

  const changeOpen = (open: boolean) => {
    setIsOpen(open)
    setOpenedWith(open ? activeId : undefined)
  }
  const [only, ...others] = tools
  if (only && others.length === 0 && only.id === defaultTool) return <ToolbarItem tool={only.id} />
  const markedId = activeId ?? openedWith
  const shown = registry[markedId ?? defaultTool] ?? only
  if (!shown) return null
  const label = msg(shown.label)
  const menuId = `canvas toolbar category ${id}`
  return (
    <TldrawUiPopover id={menuId} className="canvas-toolbar-category" open={isOpen} onOpenChange={changeOpen}>
      <TldrawUiPopoverTrigger>
        <TldrawUiToolbarButton
          type="tool"
          aria-pressed={markedId !== undefined}
          data-value={shown.id}
          isActive={markedId !== undefined}
          title={label}
        >
          <TldrawUiButtonIcon icon={shown.icon} />
        </TldrawUiToolbarButton>
      </TldrawUiPopoverTrigger>
      <TldrawUiPopoverContent side="top" sideOffset={6}>
        <div
          role="menu"
          aria-label={label}
          className={cn('canvas-toolbar-menu', `canvas-toolbar-menu--${id}`)}
        >
          {tools.map(tool => (
            <ToolbarCategoryMenuItem
              key={tool.id}
              isSelected={tool.id === markedId}
              tool={tool}
              onSelect={() => {
                tlmenus.deleteOpenMenu(menuId, editor.contextId)
                changeOpen(false)
              }}
            />
          ))}
        </div>
      </TldrawUiPopoverContent>
    </TldrawUiPopover>
  )
}

function ToolbarCategoryMenuItem({
  isSelected,
  onSelect,
  tool,
}: {
  isSelected: boolean
  onSelect: () => void
  tool: TLUiToolItem
}) {
  const msg = useTranslation()
  return (
    <button
      type="button"
      role="menuitemradio"
      aria-checked={isSelected}
      className="canvas-toolbar-menu__item"
      onClick={() => {
        tool.onSelect('toolbar')
        onSelect()
      }}
    >
      <TldrawUiButtonIcon icon={tool.icon} />
      <span className="canvas-toolbar-menu__label">{msg(tool.label)}</span>
      {tool.kbd && <TldrawUiKbd visibleOnMobileLayout>{tool.kbd}</TldrawUiKbd>}
    </button>
  )
}
