import {
  computed,
  type Editor,
  isUninitialized,
  RESET_VALUE,
  type RecordsDiff,
  type Signal,
  type TLParentId,
  type TLShape,
  type TLShapeId,
  unsafe__withoutCapture as withoutCapture,
} from 'tldraw'

type Children = Readonly<Record<TLParentId, readonly TLShapeId[]>>

/** What the kit keeps to itself. */
interface KitEditor {
  _parentIdsToChildIds: Signal<Children>
}

/**
 * By itself the kit sorts all shapes of the page when one comes, and reads each from its store when one has changed. What
 * goes, stays in its place or comes on top, as most does, needs neither.
 */
export function keepOrder(editor: Editor): void {
  const kit = editor as unknown as KitEditor
  const history = editor.store.query.filterHistory('shape')
  const sortChildren = kit._parentIdsToChildIds
  const sortShapes = editor.getCurrentPageShapesSorted.bind(editor)

  kit._parentIdsToChildIds = computed<Children>('children in order', (last, epoch) => {
    // Also on the first time: the next one hears what has changed since.
    history.get()
    const indexOf = (id: TLShapeId) => editor.store.unsafeGetWithoutCapture(id)?.index
    const next = isUninitialized(last)
      ? undefined
      : follow(last, history.getDiffSince(epoch), (children, change) =>
          changeChildren(children, change, indexOf),
        )
    return next ?? withoutCapture(() => sortChildren.get())
  })

  let lastPage: TLParentId | undefined
  const shapes = computed<TLShape[]>('shapes in order', (last, epoch) => {
    history.get()
    const page = editor.getCurrentPageId()
    const next =
      isUninitialized(last) || page !== lastPage
        ? undefined
        : follow(last, history.getDiffSince(epoch), (order, change) => changeOrder(order, change, page))
    lastPage = page
    return next ?? withoutCapture(sortShapes)
  })
  editor.getCurrentPageShapesSorted = () => shapes.get()
}

type Change = RecordsDiff<TLShape>

/** Answers nothing as soon as one of the changes needs a look at all shapes. */
function follow<Value>(
  value: Value,
  changes: readonly Change[] | typeof RESET_VALUE,
  step: (value: Value, change: Change) => Value | undefined,
): Value | undefined {
  if (changes === RESET_VALUE) return undefined
  let next: Value | undefined = value
  for (const change of changes) {
    if (Object.values(change.updated).some(([before, after]) => isElsewhere(before, after))) return undefined
    next = step(next, change)
    if (next === undefined) return undefined
  }
  return next
}

const isElsewhere = (before: TLShape, after: TLShape) =>
  before.index !== after.index || before.parentId !== after.parentId

const fromBelow = (shapes: Change['added']) =>
  Object.values(shapes).sort((a, b) => (a.index < b.index ? -1 : 1))

function changeChildren(
  last: Children,
  { added, removed }: Change,
  indexOf: (id: TLShapeId) => string | undefined,
): Children | undefined {
  const next: Record<TLParentId, TLShapeId[]> = {}
  const childrenOf = (parent: TLParentId) => {
    next[parent] ??= (last[parent] ?? []).filter(id => !(id in removed))
    return next[parent]
  }
  for (const { parentId } of Object.values(removed)) childrenOf(parentId)
  for (const { id, index, parentId } of fromBelow(added)) {
    const siblings = childrenOf(parentId)
    const top = siblings.at(-1)
    // One that is gone by now has none.
    if (top && !((indexOf(top) ?? index) < index)) return undefined
    siblings.push(id)
  }
  return Object.keys(next).length > 0 ? { ...last, ...next } : last
}

/** Up to here it is quicker to look for each than to ask of all whether they have changed. */
const MAX_SOUGHT = 10

function changeOrder(
  last: TLShape[],
  { added, removed, updated }: Change,
  page: TLParentId,
): TLShape[] | undefined {
  let next = [...last]
  if (Object.keys(removed).length > 0) {
    next = next.filter(({ id }) => !(id in removed))
    // Whose parent has gone without it is drawn no more.
    if (next.some(({ parentId }) => parentId in removed)) return undefined
  }
  const changes = Object.values(updated)
  if (changes.length > MAX_SOUGHT) next = next.map(shape => updated[shape.id]?.[1] ?? shape)
  else {
    for (const [before, after] of changes) {
      const place = next.indexOf(before)
      if (place === -1) return undefined
      next[place] = after
    }
  }
  let top = next.findLast(({ parentId }) => parentId === page)
  for (const shape of fromBelow(added)) {
    if (shape.parentId !== page || (top && top.index >= shape.index)) return undefined
    next.push(shape)
    top = shape
  }
  return next
}
