import { cellOf, type MultiTableField, type MultiTableRow } from '../../../shared/multi-table/index.ts'
import { propertyText } from './record-summary.ts'

/** The values that a record has, each after the name of its field. */
export function RecordValues({ fields, row }: { fields: readonly MultiTableField[]; row: MultiTableRow }) {
  return fields.map(field => {
    const text = propertyText(field, cellOf(row, field.id)).trim()
    if (text === '') return null
    return (
      <span key={field.id} className="max-w-full truncate text-xs" title={text}>
        <span className="text-muted-foreground">{field.name}</span> {text}
      </span>
    )
  })
}
