import { TableHandlesExtension } from '@blocknote/core/extensions'
import { Columns3Icon, Rows3Icon } from 'lucide-react'
import type { ResolvedPos } from 'prosemirror-model'
import { TextSelection } from 'prosemirror-state'
import { useEffect, useState } from 'react'
import { createPortal } from 'react-dom'
import {
  DropdownMenu,
  DropdownMenuSeparator,
  DropdownMenuSub,
  DropdownMenuSubContent,
  DropdownMenuSubTrigger,
  DropdownMenuTrigger,
} from '../../controls/dropdown-menu.tsx'
import { blockMenuActive } from '../active-block.ts'
import type { DocumentBlock } from '../block-actions.ts'
import type { DocumentEditor } from '../document-schema.ts'
import { turnToCell } from '../table/change-table.ts'
import { DocumentTableHandleMenu } from '../table/TableHandles.tsx'
import { useDocumentEditor } from '../use-document-editor.ts'
import { DocumentBlockMenu } from './BlockMenu.tsx'
import { EditorMenuContent } from './EditorMenuContent.tsx'
import { changeMenuState, isByMenuKey, useActiveBlockDeleted } from './menu-state.ts'
import { hasSideMenu } from './SideMenu.tsx'

interface OpenedMenu {
  block: DocumentBlock
  cell: { column: number; row: number } | undefined
  place: { height: number; left: number; top: number }
}

/** The block around the cursor that has a menu. A callout's first line has none of its own. */
function blockAtCursor(editor: DocumentEditor): DocumentBlock | undefined {
  let block: DocumentBlock | undefined = editor.getTextCursorPosition().block
  while (block && !hasSideMenu(editor, block.id)) block = editor.getParentBlock(block)
  return block
}

function cellAt($place: ResolvedPos): OpenedMenu['cell'] {
  for (let depth = $place.depth; depth > 1; depth--) {
    if ($place.node(depth).type.spec.tableRole !== 'row') continue
    return { column: $place.index(depth), row: $place.index(depth - 1) }
  }
  return undefined
}

/** The kit's commands for rows and columns act on the table that the pointer was over last. */
function pointAtTable(editor: DocumentEditor): void {
  const { node } = editor.prosemirrorView.domAtPos(editor.prosemirrorState.selection.head)
  const cell = (node instanceof Element ? node : node.parentElement)?.closest('td, th')
  cell?.dispatchEvent(new MouseEvent('mousemove', { bubbles: true }))
  editor.getExtension(TableHandlesExtension)?.hideHandlesIfNotFrozen()
}

/**
 * The key for menus opens the one that else opens from a handle: that of the block at the cursor, in a table also those of
 * its row and column. Selected words have a menu of their own.
 */
export function KeyboardMenu() {
  const editor = useDocumentEditor()
  // Kept after it closed, while the menu fades.
  const [opened, setOpened] = useState<OpenedMenu>()
  const [isOpen, setOpen] = useState(false)

  useEffect(() => {
    const element = editor.domElement
    if (!element) return
    const open = (event: MouseEvent) => {
      const view = editor.prosemirrorView
      const { selection } = view.state
      if (!isByMenuKey(event) || event.defaultPrevented || !editor.isEditable) return
      if (selection instanceof TextSelection && !selection.empty) return
      const block = blockAtCursor(editor)
      if (!block) return
      event.preventDefault()
      const cell = cellAt(selection.$head)
      if (cell) pointAtTable(editor)
      const { bottom, left, top } = view.coordsAtPos(selection.head)
      setOpened({ block, cell, place: { height: bottom - top, left, top } })
      setOpen(true)
      changeMenuState(editor, { blockMenuOpen: true })
      editor.getExtension(blockMenuActive)?.setActiveBlock(block.id)
    }
    element.addEventListener('contextmenu', open)
    return () => element.removeEventListener('contextmenu', open)
  }, [editor])

  const close = () => {
    if (!opened || !isOpen) return
    setOpen(false)
    changeMenuState(editor, { blockMenuOpen: false })
    editor.getExtension(blockMenuActive)?.setActiveBlock()
    returnToCell(editor, opened)
  }
  useActiveBlockDeleted(close)

  // The menu is there before it is opened: it begins with its first item only for a key that it has heard.
  return (
    <DropdownMenu open={isOpen} onOpenChange={close}>
      {opened && <OpenedMenuContent {...opened} />}
    </DropdownMenu>
  )
}

function OpenedMenuContent({ block, cell, place }: OpenedMenu) {
  return (
    <>
      {createPortal(
        <DropdownMenuTrigger asChild>
          <span aria-hidden className="fixed" style={place} />
        </DropdownMenuTrigger>,
        document.body,
      )}
      <EditorMenuContent aria-label="Block" className="w-64">
        {cell && (
          <>
            <TableMenu block={block} index={cell.row} orientation="row" />
            <TableMenu block={block} index={cell.column} orientation="column" />
            <DropdownMenuSeparator />
          </>
        )}
        <DocumentBlockMenu block={block} />
      </EditorMenuContent>
    </>
  )
}

function TableMenu(props: Parameters<typeof DocumentTableHandleMenu>[0]) {
  const isRow = props.orientation === 'row'
  return (
    <DropdownMenuSub>
      <DropdownMenuSubTrigger>
        {isRow ? <Rows3Icon /> : <Columns3Icon />}
        {isRow ? 'Row' : 'Column'}
      </DropdownMenuSubTrigger>
      <DropdownMenuSubContent className="w-60">
        <DocumentTableHandleMenu {...props} />
      </DropdownMenuSubContent>
    </DropdownMenuSub>
  )
}

/** A changed table has new cells, and the cursor may stand behind them. */
function returnToCell(editor: DocumentEditor, { block, cell }: OpenedMenu): void {
  if (cell && editor.getTextCursorPosition().block.id !== block.id) turnToCell(editor, block.id, cell)
}
