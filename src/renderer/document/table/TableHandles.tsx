/*
 * Puts the controls on a table in the editor: a button for the colours of a cell, and handles that
 * select, drag and open a menu for a row or column. The kit's table extension tells which cell the
 * pointer is over, and each handle keeps its own copy of that place while its menu is open, so
 * that moving the pointer doesn't change the target. Opening freezes the kit's handles and closing
 * frees them again, so both have to go through the same change function. Edits to colours and
 * content go through changeTable by block id, while adding, removing and dragging are left to the
 * kit.
 */
import { TableHandlesExtension } from '@blocknote/core/extensions'
import {
  type TableCellButtonProps,
  type TableHandleProps,
  TableHandlesController,
  useExtension,
  useExtensionState,
} from '@blocknote/react'
import {
  ArrowDownToLineIcon,
  ArrowLeftToLineIcon,
  ArrowRightToLineIcon,
  ArrowUpToLineIcon,
  ChevronDownIcon,
  CopyPlusIcon,
  EraserIcon,
  GripVerticalIcon,
  Trash2Icon,
} from 'lucide-react'
import { useLayoutEffect, useRef, useState } from 'react'
import {
  DropdownMenu,
  DropdownMenuCheckboxItem,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuShortcut,
  DropdownMenuTrigger,
} from '../../controls/dropdown-menu.tsx'
import { shortcutText } from '../../controls/shortcut-text.ts'
import { type DocumentBlock, toggleTableHeader } from '../block-actions.ts'
import { focusText } from '../focus-text.ts'
import { ColorMenu } from '../menus/ColorItems.tsx'
import { COLOR_STYLES } from '../menus/colors.ts'
import { EditorMenuContent } from '../menus/EditorMenuContent.tsx'
import { changeMenuState, openWithClick } from '../menus/menu-state.ts'
import { useDocumentEditor } from '../use-document-editor.ts'
import { changeTable, turnToCell } from './change-table.ts'
import {
  clearTableRowOrColumn,
  commonTableRowOrColumnColor,
  duplicateTableRowOrColumn,
  isSpanningTable,
  setTableCellColor,
  setTableRowOrColumnColor,
  type TableGrid,
  type TableOrientation,
  tableCellColors,
} from './table-content.ts'
import { DocumentExtendButton, useEdgeOfWideTables, useRowHandleInSight } from './WideTableButtons.tsx'

/**
 * Stands on the body element from the start of a drag to its end, so that styles outside the table
 * can follow it.
 */
const DRAGGING_CLASS = 'document-table-handle-dragging'

export function DocumentTableHandles() {
  useEdgeOfWideTables(useDocumentEditor())
  return (
    <TableHandlesController
      extendButton={DocumentExtendButton}
      tableCellHandle={DocumentCellHandle}
      tableHandle={DocumentTableHandle}
    />
  )
}

/** Opens the colours of the cell that the pointer is over. */
function DocumentCellHandle({ hideOtherElements }: TableCellButtonProps) {
  const editor = useDocumentEditor()
  const handles = useExtension(TableHandlesExtension)
  const state = useExtensionState(TableHandlesExtension)
  // Set only while the menu is open.
  const [opened, setOpened] = useState<{ blockId: string; column: number; row: number }>()
  const { block, colIndex, rowIndex } = state ?? {}
  // Index 0 is the first row or column, so the check is against undefined and not for a truthy
  // value.
  const hovered =
    block && colIndex !== undefined && rowIndex !== undefined
      ? { blockId: block.id, column: colIndex, row: rowIndex }
      : undefined
  // An open menu keeps its cell, wherever the pointer has gone since.
  const place = opened ?? hovered
  const table = place && editor.getBlock(place.blockId)
  // The block is looked up at each render, as it may have been removed or turned into something
  // else while its id was still held.
  if (table?.type !== 'table') return null

  // Freezing and unfreezing have to stay paired: handles left frozen would no longer follow the
  // pointer after the menu has closed.
  const change = (isOpen: boolean) => {
    if (isOpen) handles.freezeHandles()
    else handles.unfreezeHandles()
    setOpened(isOpen ? place : undefined)
    hideOtherElements(isOpen)
  }
  return (
    <DropdownMenu open={opened !== undefined} onOpenChange={change}>
      <DropdownMenuTrigger asChild>
        <button
          aria-label="Cell menu"
          className="document-table-cell-handle focus-ring"
          type="button"
          onClick={() => change(opened === undefined)}
          onPointerDown={openWithClick}
        >
          <ChevronDownIcon className="size-3.5" />
        </button>
      </DropdownMenuTrigger>
      <EditorMenuContent side="right">
        <ColorMenu
          current={tableCellColors(table.content as unknown as TableGrid, place!)}
          onChoose={({ color, kind }) =>
            changeTable(editor, place!.blockId, content =>
              setTableCellColor(content, place!, color, COLOR_STYLES[kind]),
            )
          }
        />
      </EditorMenuContent>
    </DropdownMenu>
  )
}

/**
 * The row or column that a handle stands for. The index counts rows when the orientation is row
 * and columns otherwise, from 0. The block is as it was when the place was taken, so its content
 * can be older than the document's.
 */
interface Place {
  block: DocumentBlock
  index: number
  orientation: TableOrientation
}

/** Selects its row or column, moves it, and opens the menu of what else can be done with it. */
function DocumentTableHandle({ hideOtherElements, orientation }: TableHandleProps) {
  const editor = useDocumentEditor()
  const handles = useExtension(TableHandlesExtension)
  const state = useExtensionState(TableHandlesExtension)
  const [opened, setOpened] = useState<Place>()
  const index = orientation === 'row' ? state?.rowIndex : state?.colIndex
  const hovered =
    state && index !== undefined
      ? { block: state.block as unknown as DocumentBlock, index, orientation }
      : undefined
  // The place taken at opening wins over the hovered one, so the menu goes on acting on the row or
  // column it was opened for.
  const place = opened ?? hovered
  const button = useRef<HTMLButtonElement>(null)
  // Only a row handle passes a block id. The hook is still called for columns, since hooks must
  // run in the same order at each render.
  useRowHandleInSight(button, editor, orientation === 'row' ? place?.block.id : undefined)
  // Only whether there is a place matters to the effect below: going from one row to the next
  // doesn't run it again.
  const isShown = place !== undefined
  // The kit lets a lifeless copy fade out there: a press has to reach what comes back under the pointer.
  useLayoutEffect(() => {
    const box = isShown && button.current?.parentElement
    if (!box) return undefined
    box.inert = false
    // The element is kept from the time of the effect, because the ref may already be empty when
    // the cleanup runs.
    return () => {
      box.inert = true
    }
  }, [isShown])
  // This return has to stay below all hooks, or their number would change when the pointer enters
  // or leaves a table.
  if (!place) return null

  const cells =
    orientation === 'row'
      ? handles.getCellsAtRowHandle(place.block as never, place.index)
      : handles.getCellsAtColumnHandle(place.block as never, place.index)
  const span = orientation === 'row' ? 'rowspan' : 'colspan'
  // A row can't be dragged when one of its cells spans several rows, nor a column when a cell
  // spans several columns. A cell with a rowspan of 2 would be torn from the row below. A cell
  // without props, or without a span, counts as 1.
  const isMovable = cells.every(({ cell }) => !('props' in cell) || (cell.props[span] ?? 1) === 1)

  const select = () => {
    const last = cells.length - 1
    // Turns a place along the row or column into a cell. For row 2 with three cells the selection
    // runs from row 2, col 0 to row 2, col 2; for column 2 the two numbers change places.
    const at = (other: number) =>
      orientation === 'row' ? { row: place.index, col: other } : { row: other, col: place.index }
    editor.exec((before, dispatch) => {
      const selected = handles.setCellSelection(before, at(0), at(last))
      // Without a dispatch function the command is only being tried, and nothing may change.
      dispatch?.(before.tr.setSelection(selected.selection))
      return true
    })
  }
  const change = (isOpen: boolean) => {
    if (isOpen) {
      // The selection is set before the handles freeze, so the cells that the menu acts on are
      // marked when it appears.
      select()
      handles.freezeHandles()
    } else {
      handles.unfreezeHandles()
    }
    setOpened(isOpen ? place : undefined)
    hideOtherElements(isOpen)
    // Open handle menus are also noted in the editor's shared menu state, beside the local one.
    changeMenuState(editor, { tableHandleMenuOpen: isOpen })
  }
  // The browser sends the end of a drag for a cancelled one too, so what the start has hidden and
  // marked is undone here and not on the drop.
  const endDrag = () => {
    handles.dragEnd()
    hideOtherElements(false)
    document.body.classList.remove(DRAGGING_CLASS)
    focusText(editor)
  }

  return (
    <DropdownMenu open={opened !== undefined} onOpenChange={change}>
      <DropdownMenuTrigger asChild>
        <button
          ref={button}
          aria-label={orientation === 'row' ? 'Row menu' : 'Column menu'}
          className="bn-table-handle document-table-handle focus-ring"
          data-orientation={orientation}
          draggable={isMovable}
          type="button"
          onClick={() => change(opened === undefined)}
          onDragEnd={endDrag}
          onDragStart={event => {
            hideOtherElements(true)
            document.body.classList.add(DRAGGING_CLASS)
            if (orientation === 'row') handles.rowDragStart(event)
            else handles.colDragStart(event)
          }}
          onPointerDown={openWithClick}
        >
          <GripVerticalIcon className="size-4" />
        </button>
      </DropdownMenuTrigger>
      <EditorMenuContent className="w-60" side="right">
        <DocumentTableHandleMenu {...place} />
      </EditorMenuContent>
    </DropdownMenu>
  )
}

/**
 * The labels are keys into the editor's dictionary, not texts to show. The side is handed to the
 * kit as it stands, and also decides where the cursor goes after adding.
 */
const ADD_ITEMS = {
  column: [
    { Icon: ArrowLeftToLineIcon, label: 'add_left_menuitem', side: 'left' },
    { Icon: ArrowRightToLineIcon, label: 'add_right_menuitem', side: 'right' },
  ],
  row: [
    { Icon: ArrowUpToLineIcon, label: 'add_above_menuitem', side: 'above' },
    { Icon: ArrowDownToLineIcon, label: 'add_below_menuitem', side: 'below' },
  ],
} as const

export function DocumentTableHandleMenu({ block, index, orientation }: Place) {
  const editor = useDocumentEditor()
  const handles = useExtension(TableHandlesExtension)
  // The block that was passed in may be older than the document. It serves only when the editor no
  // longer has one with that id.
  const now = editor.getBlock(block) ?? block
  const content = now.content as unknown as TableGrid
  // With merged cells in the table, duplicating and clearing are not offered.
  const isSpanning = isSpanningTable(content)
  const labels = editor.dictionary.table_handle
  const isRow = orientation === 'row'
  // Read from the table once, when the menu appears. After that the state is changed by hand along
  // with the table, because the menu stays open and has to show the new choice.
  const [hasHeader, setHeader] = useState(Boolean(isRow ? content.headerRows : content.headerCols))
  const [colors, setColors] = useState({
    background: commonTableRowOrColumnColor(content, index, orientation, 'backgroundColor'),
    text: commonTableRowOrColumnColor(content, index, orientation, 'textColor'),
  })
  // The change works on the content that changeTable hands over, not on what was read at render,
  // so several choices in one open menu build on each other.
  const apply = (change: (content: TableGrid, index: number, orientation: TableOrientation) => TableGrid) =>
    changeTable(editor, block.id, before => change(before, index, orientation))

  /** Of the old one the cells are still selected, and the next letter would empty them all. */
  const turnToAdded = (added: number) =>
    turnToCell(editor, block.id, isRow ? { column: 0, row: added } : { column: added, row: 0 })

  // The header item appears for the first row or column alone.
  return (
    <>
      {index === 0 && (
        <DropdownMenuCheckboxItem
          checked={hasHeader}
          onSelect={event => {
            // Keeps the menu open after the choice.
            event.preventDefault()
            // The block is fetched again, as an earlier choice in this menu may already have
            // changed it.
            toggleTableHeader(editor, editor.getBlock(block) ?? block, isRow ? 'row' : 'col')
            setHeader(!hasHeader)
          }}
        >
          {isRow ? 'Header row' : 'Header column'}
        </DropdownMenuCheckboxItem>
      )}
      <ColorMenu
        current={colors}
        isKeptOpen
        onChoose={({ color, kind }) => {
          apply((before, at, along) => setTableRowOrColumnColor(before, at, along, color, COLOR_STYLES[kind]))
          // The kind is text or background, and the other of the two keeps its colour.
          setColors({ ...colors, [kind]: color })
        }}
      />
      <DropdownMenuSeparator />
      {ADD_ITEMS[orientation].map(({ Icon, label, side }) => (
        <DropdownMenuItem
          key={side}
          onSelect={() => {
            handles.addRowOrColumn(index, { orientation, side } as never)
            // A row added above index 2 takes index 2 itself and pushes the old one to 3, while
            // one added below stands at 3. Left and right work the same way for columns.
            turnToAdded(side === 'above' || side === 'left' ? index : index + 1)
          }}
        >
          <Icon />
          {labels[label]}
        </DropdownMenuItem>
      ))}
      {!isSpanning && (
        <>
          <DropdownMenuItem
            onSelect={() => {
              apply(duplicateTableRowOrColumn)
              // The cursor goes to the place just after the original, so the next letter is not
              // typed over the cells still selected there.
              turnToAdded(index + 1)
            }}
          >
            <CopyPlusIcon />
            Duplicate
            <DropdownMenuShortcut>{shortcutText('Mod', 'D')}</DropdownMenuShortcut>
          </DropdownMenuItem>
          <DropdownMenuItem onSelect={() => apply(clearTableRowOrColumn)}>
            <EraserIcon />
            Clear content
          </DropdownMenuItem>
        </>
      )}
      <DropdownMenuSeparator />
      <DropdownMenuItem variant="destructive" onSelect={() => handles.removeRowOrColumn(index, orientation)}>
        <Trash2Icon />
        Delete
      </DropdownMenuItem>
    </>
  )
}
