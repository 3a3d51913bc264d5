import {
  type FocusEvent,
  type KeyboardEvent,
  type PointerEvent,
  type RefObject,
  useDeferredValue,
  useEffect,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react'
import {
  filterMultiTableRows,
  gatherSearchTexts,
  type MultiTableDocument,
  type MultiTableField,
  type MultiTableView,
  sortMultiTableRows,
} from '../../shared/multi-table/index.ts'
import { besideTyping } from '../base/beside-typing.ts'
import { openLayer } from '../base/keyboard.ts'
import { useStoreValue } from '../base/value-store.ts'
import { cn } from '../controls/cn.ts'
import { offerEditHistory } from '../surface/edit-history.ts'
import { gridWidths } from './column-widths.ts'
import { EditorToolbar } from './EditorToolbar.tsx'
import { NOTHING_CHECKED } from './editor-state.ts'
import type { OpenFile } from './editor-types.ts'
import { GridView } from './GridView.tsx'
import { heldFields, heldRows, isSameCell } from './grid-cells.ts'
import { isGridBackgroundTarget, isInOverlay, isTextField } from './grid-targets.ts'
import { followRecordKey } from './record-keys.ts'
import type { TableSelection } from './selection-report.ts'
import { TableEditor, type TableHost } from './table-editor.ts'
import { historyShortcut } from './table-history.ts'
import { type ContentSize, useEditorLayout } from './use-editor-layout.ts'
import { useOutsidePresses } from './use-outside-presses.ts'
import { useSelectionReport } from './use-selection-report.ts'
import { ViewLayout } from './ViewLayout.tsx'
import { activeViewOf, orderedFieldsOf, visibleFieldsOf } from './view-fields.ts'
import './multi-table.css'

export interface MultiTableEditorProps extends TableHost {
  /** Asked to store at once, when a title was typed. */
  saveDocument: (document: MultiTableDocument) => boolean | Promise<boolean>
  loaded: boolean
  loadError?: string
  /** Taken over by a table that is still called "Untitled". */
  title: string
  showTitle?: boolean
  titleClassName?: string
  canManageViews?: boolean
  /** Left out by a host that doesn't tell whether it is in use. */
  active?: boolean
  /** The editor is as high as its content, instead of filling its place. */
  autoResizeToContent?: boolean
  onContentSizeChange?: (size: ContentSize) => void
  onTitleChange?: (title: string) => void
  onTitleCommit?: (title: string) => void
  selectionKey?: string
  onSelectionChange?: (selection: TableSelection) => void
  onOpenFile?: OpenFile
  className?: string
}

/** Shows and edits one table. It keeps none: what changes is asked of the host. */
export function MultiTableEditor(props: MultiTableEditorProps) {
  const { active, autoResizeToContent = false, document, loadError, loaded, title } = props
  const [editor] = useState(() => new TableEditor(props))
  const state = useStoreValue(editor.state)
  const openCell = useStoreValue(editor.edit, edit => edit?.cell, isSameCell)
  const rootRef = useRef<HTMLDivElement>(null)
  const scrollAreaRef = useRef<HTMLDivElement>(null)

  const isTyping = openCell !== undefined
  const view = useHeldView(activeViewOf(document.views, state.activeViewId), isTyping)
  const fields = useHeldFields(document.fields, openCell?.fieldId)
  const { fieldOrder, hiddenFieldIds, sorts } = view
  // The view is another one with every letter of a search. With other fields all cells would be drawn anew.
  const ordered = useMemo(() => orderedFieldsOf(fields, { fieldOrder }), [fieldOrder, fields])
  const visible = useMemo(() => visibleFieldsOf(ordered, { hiddenFieldIds }), [hiddenFieldIds, ordered])
  const typed = useGatheredSearch(view, document)
  const { search, conditions, conjunction } = useTypedLater({ ...view, search: typed })
  const { rows: allRows } = editor.withoutOpenCell(document)
  const isGrid = view.type === 'table'
  // Sorted first, which takes longer: what is typed in a search then only narrows it.
  const sorted = useMemo(
    () => (isGrid ? sortMultiTableRows(allRows, document.fields, sorts ?? []) : allRows),
    [allRows, document.fields, isGrid, sorts],
  )
  const matching = useMemo(
    () => filterMultiTableRows(sorted, document.fields, search, conditions, conjunction),
    [conditions, conjunction, document.fields, search, sorted],
  )
  const rows = useMemo(
    () => (isTyping ? heldRows(editor.shown.rows, matching, allRows) : matching),
    [allRows, editor, isTyping, matching],
  )

  const host = useRef(props)
  useLayoutEffect(() => {
    editor.host = props
    host.current = props
  })
  useLayoutEffect(() => editor.followDocument(document), [document, editor])
  // Cards tell of fields that the view hides, too.
  const shownFields = isGrid ? visible : ordered
  useLayoutEffect(() => editor.followShownCells({ fields: shownFields, rows }), [editor, rows, shownFields])
  useLayoutEffect(() => () => editor.dispose(), [editor])
  useLayoutEffect(() => {
    if (active === false) editor.commitAndClearSelection()
  }, [active, editor])
  useOtherRecords(editor, scrollAreaRef, JSON.stringify([view.id, conditions, conjunction, view.search]))
  useOutsidePresses(editor, rootRef, openCell)
  useSelectionReport({ ...props, fields: visible, rows, state })
  useEffect(
    () =>
      offerEditHistory({
        element: () => rootRef.current,
        redo: () => editor.redo(),
        undo: () => editor.undo(),
      }),
    [editor],
  )
  useEffect(() => {
    if (!loaded || document.title !== 'Untitled' || title.trim() === '' || title === 'Untitled') return
    editor.change(current => (current.title === 'Untitled' ? { ...current, title } : current))
  }, [document.title, editor, loaded, title])

  const keyboard = useKeptKeyboard(editor, rootRef)
  const isNewHidden = state.newRow?.place === 'hidden' && !state.newRow.isCard
  useLayoutEffect(() => {
    // Or the cell that was chosen before would have the keyboard again, and what is typed for the new record.
    if (isNewHidden) rootRef.current?.focus({ preventScroll: true })
  }, [isNewHidden])

  const contentWidth = gridWidths(visible, state.columnSizing, undefined).content
  const { availableWidth, frameHeight } = useEditorLayout(
    rootRef,
    scrollAreaRef,
    isGrid && loadError === undefined,
    contentWidth,
    autoResizeToContent ? props.onContentSizeChange : undefined,
  )
  const widths = useMemo(
    () => gridWidths(visible, state.columnSizing, availableWidth),
    [availableWidth, state.columnSizing, visible],
  )

  function followKey(event: KeyboardEvent<HTMLElement>) {
    if (event.defaultPrevented || isTextField(event.target) || isInOverlay(event.target)) return
    const shortcut = historyShortcut(event)
    const isHandled = shortcut ? editor[shortcut]() : followRecordKey(editor, event)
    if (!isHandled) return
    event.preventDefault()
    event.stopPropagation()
  }

  function followPress(event: PointerEvent) {
    if (isGridBackgroundTarget(event.target)) editor.commitAndClearSelection()
  }

  if (loadError !== undefined) {
    return (
      <div className="flex h-full items-center justify-center p-4 text-center text-[13px] text-destructive">
        {loadError}
      </div>
    )
  }
  const { checkedRows, columnDrag, rowDrag } = state
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: keys and presses that no control in it has taken
    <div
      className={cn(
        'relative grid min-w-0 grid-cols-[minmax(0,1fr)] grid-rows-[auto_minmax(0,1fr)] p-4 text-[13px] outline-none',
        // Boards, lists and galleries scroll by themselves where nothing else limits them.
        autoResizeToContent ? '[--multi-table-stack-height:560px]' : 'h-full',
        columnDrag && '**:cursor-grabbing!',
        props.className,
      )}
      data-multi-table-editor=""
      ref={rootRef}
      tabIndex={-1}
      onBlur={keyboard.onBlur}
      onFocus={keyboard.onFocus}
      onKeyDown={followKey}
      onPointerDown={followPress}
    >
      <div data-multi-table-head="">
        <EditorToolbar
          canManageViews={props.canManageViews}
          editor={editor}
          filterFieldId={state.filterFieldId}
          filterOpen={state.filterOpen}
          host={host}
          ordered={ordered}
          selectedRowCount={
            checkedRows === NOTHING_CHECKED ? 0 : rows.filter(({ id }) => checkedRows[id]).length
          }
          showTitle={props.showTitle}
          title={document.title}
          titleClassName={props.titleClassName}
          view={view}
          views={document.views}
          visible={visible}
        />
      </div>
      {isGrid ? (
        <GridView
          editor={editor}
          fields={visible}
          frameHeight={frameHeight}
          isAutoSized={autoResizeToContent}
          openCell={openCell}
          rows={rows}
          scrollAreaRef={scrollAreaRef}
          showsNewFields={!autoResizeToContent || active === undefined}
          state={state}
          title={document.title}
          view={view}
          widths={widths}
          onOpenFile={props.onOpenFile}
        />
      ) : (
        <ViewLayout
          editor={editor}
          ordered={ordered}
          rows={rows}
          state={state}
          view={view}
          visible={visible}
        />
      )}
      {rowDrag?.point && rowDrag.rowIds.length > 1 && (
        <div
          aria-hidden="true"
          className="pointer-events-none fixed z-50 rounded-md bg-primary px-2 py-1 text-primary-foreground text-xs"
          data-multi-table-row-drag-preview=""
          style={{ left: rowDrag.point.x + 12, top: rowDrag.point.y + 12 }}
        >
          {rowDrag.rowIds.length} rows
        </div>
      )}
      {!loaded && (
        <div className="absolute inset-0 z-50 flex items-center justify-center bg-background/70">
          Loading multi-dimensional table...
        </div>
      )}
    </div>
  )
}

/**
 * The record, column or panel that has the keyboard may go with what it does. The table keeps the keyboard then, so that
 * Undo is meant for it: in the chosen cell, else at the button that led there.
 */
function useKeptKeyboard(editor: TableEditor, rootRef: RefObject<HTMLElement | null>) {
  // What is taken out of the page while it has the keyboard tells nobody of a blur.
  const isHere = useRef(false)
  const last = useRef<HTMLElement>(undefined)
  useLayoutEffect(() => {
    // An open panel keeps it, also when a choice there draws its list anew.
    if (!isHere.current || document.activeElement !== document.body || openLayer()) return
    const isCellChosen = editor.state.get().activeCell !== undefined
    const place = !isCellChosen && last.current?.isConnected ? last.current : rootRef.current
    place?.focus({ preventScroll: true })
  })
  return {
    onBlur: () => {
      isHere.current = false
    },
    onFocus: ({ target }: FocusEvent<HTMLElement>) => {
      const root = rootRef.current
      isHere.current = true
      // A panel of the table lies elsewhere in the page, and a text has an Undo of its own.
      if (root?.contains(target)) last.current = isTextField(target) ? undefined : target
      // Whoever leaves a title or a search goes on in the cell that he sees chosen.
      if (target === root && editor.state.get().activeCell) editor.focusActiveCell()
    },
  }
}

/** Others may change the view. Whoever types in a cell gets another one when that is closed. */
function useHeldView(view: MultiTableView, isTyping: boolean): MultiTableView {
  const shown = useRef(view)
  const held = isTyping ? shown.current : view
  useLayoutEffect(() => {
    shown.current = held
  })
  return held
}

function useHeldFields(fields: MultiTableField[], openId: string | undefined): MultiTableField[] {
  const shown = useRef(fields)
  const held = useMemo(() => heldFields(shown.current, fields, openId), [fields, openId])
  useLayoutEffect(() => {
    shown.current = held
  })
  return held
}

/** The records follow a moment after the letters that are typed in a search or a condition; another view comes at once. */
function useTypedLater({ filterConjunction, filters, id, search = '' }: MultiTableView) {
  const typed = useMemo(
    () => ({ conditions: filters ?? [], conjunction: filterConjunction, id, search }),
    [filterConjunction, filters, id, search],
  )
  const deferred = useDeferredValue(typed)
  return deferred.id === id ? deferred : typed
}

/**
 * The first search of a long table gathers the texts of all its cells, which takes longer than the next letter may wait.
 * Until that is done between the letters, the records stay as they are.
 */
function useGatheredSearch(
  { id, search = '' }: MultiTableView,
  { fields, rows }: MultiTableDocument,
): string {
  const [gathered, setGathered] = useState<Pick<MultiTableDocument, 'fields' | 'rows'>>()
  const last = useRef({ id, search })
  const isGathered = gathered?.fields === fields && gathered.rows === rows
  const isReady = isGathered || search === '' || last.current.id !== id || last.current.search === search
  const shown = isReady ? search : last.current.search
  useLayoutEffect(() => {
    last.current = { id, search: shown }
  }, [id, shown])
  useEffect(() => {
    if (isReady) return undefined
    const end = new AbortController()
    besideTyping(gatherSearchTexts(rows, fields), end.signal).then(
      () => setGathered({ fields, rows }),
      // Another table, or another search, has come.
      () => undefined,
    )
    return () => end.abort()
  }, [fields, isReady, rows])
  return shown
}

/**
 * Another view, or other conditions, show other records, from the first on. What was selected among the former ones is not
 * meant.
 */
function useOtherRecords(
  editor: TableEditor,
  scrollAreaRef: RefObject<HTMLElement | null>,
  shownBy: string,
): void {
  const known = useRef(shownBy)
  useLayoutEffect(() => {
    if (known.current === shownBy) return
    known.current = shownBy
    const { activeCell } = editor.state.get()
    // Whoever is in a cell has not changed them himself, and goes on there: it is scrolled back into view.
    const isInCell = editor.edit.get() || scrollAreaRef.current?.contains(document.activeElement)
    if (activeCell && isInCell) editor.selectCell({ ...activeCell })
    else editor.clearCellSelection()
    editor.clearRowSelection()
    editor.set({ newRow: undefined })
    scrollAreaRef.current?.scrollTo({ top: 0 })
  }, [editor, scrollAreaRef, shownBy])
}
