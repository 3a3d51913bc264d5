/*
 * Creates fields and places them in a table, returning a new document instead of changing the
 * given one. The order of columns lives in two places: the document's fields, and the fieldOrder
 * that a view may have. Inserting keeps both in step, appending touches only the document, and
 * reordering touches only one view.
 */
import {
  createPrefixedId,
  FIELD_TYPE_LABELS,
  isSelectOrMultiSelect,
  type MultiTableDocument,
  type MultiTableField,
  type MultiTableFieldType,
  type MultiTableView,
} from '../../shared/multi-table/index.ts'
import { moveColumn } from './reorder.ts'
import { changeView, orderedFieldsOf } from './view-fields.ts'

/**
 * The name is just the type's label, so two new fields may share it; the id tells them apart. A
 * select field gets its own empty options on each call.
 */
export function createField(type: MultiTableFieldType): MultiTableField {
  return {
    id: createPrefixedId('field'),
    name: FIELD_TYPE_LABELS[type],
    source: { kind: 'manual' },
    type,
    ...(type === 'boolean' && { renderer: 'checkbox' }),
    ...(isSelectOrMultiSelect(type) && { optionColors: {}, options: [] }),
  }
}

export function addField(document: MultiTableDocument, type: MultiTableFieldType): MultiTableDocument {
  return { ...document, fields: [...document.fields, createField(type)] }
}

/** In views with an order of their own the new field stands beside the other one, too. */
export function insertField(
  document: MultiTableDocument,
  besideId: string,
  type: MultiTableFieldType,
  side: 'left' | 'right',
): MultiTableDocument {
  const index = document.fields.findIndex(({ id }) => id === besideId)
  // With no neighbour to stand beside, nothing is inserted and the same document comes back.
  if (index === -1) return document
  const field = createField(type)
  const place = side === 'left' ? 0 : 1
  const views = document.views.map((view): MultiTableView => {
    if (!view.fieldOrder) return view
    const order = orderedFieldsOf(document.fields, view).map(({ id }) => id)
    // Beside b in a, b, c, right splices at 1 + 1 and gives a, b, new, c; left splices at 1 and
    // gives a, new, b, c.
    return { ...view, fieldOrder: order.toSpliced(order.indexOf(besideId) + place, 0, field.id) }
  })
  return { ...document, fields: document.fields.toSpliced(index + place, 0, field), views }
}

/** The table with a column that has gone, if it has. */
export function withField(document: MultiTableDocument, field: MultiTableField): MultiTableDocument {
  // Goes by id, so calling it again doesn't add the column twice.
  if (document.fields.some(({ id }) => id === field.id)) return document
  return { ...document, fields: [...document.fields, field] }
}

export function reorderFields(
  document: MultiTableDocument,
  viewId: string,
  draggedId: string,
  targetId: string,
  side: 'left' | 'right',
): MultiTableDocument {
  return changeView(document, viewId, view => {
    const order = orderedFieldsOf(document.fields, view).map(({ id }) => id)
    const from = order.indexOf(draggedId)
    const to = order.indexOf(targetId)
    // A drop on itself, or an id that is no longer there, leaves the view as it is.
    if (from === to || from === -1 || to === -1) return view
    return { ...view, fieldOrder: moveColumn(order, from, to, side) }
  })
}
