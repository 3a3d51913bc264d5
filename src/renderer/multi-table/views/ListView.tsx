/*
 * Draws a line for each record, its title above its other values, in a VirtualStack whose items
 * are the rows themselves. The button that adds a record follows the last line, and without rows a
 * short text stands above it.
 */
import type { ViewLayoutProps } from '../editor-types.ts'
import { NewRecordButton } from './NewRecordButton.tsx'
import { RecordValues } from './RecordValues.tsx'
import { recordTitle, summaryFieldsOf, titleFieldOf } from './record-summary.ts'
import { VirtualStack } from './VirtualStack.tsx'

export function ListView({ fields, onAddRow, rows, view }: ViewLayoutProps) {
  const titleField = titleFieldOf(fields, view.titleFieldId)
  // Worked out once for the whole list, so that the lines show the same fields in the same order.
  const summary = summaryFieldsOf(fields, titleField)
  return (
    <VirtualStack
      after={
        <>
          {rows.length === 0 && (
            <p className="py-8 text-center text-muted-foreground">No records in this view</p>
          )}
          <NewRecordButton className="my-1" onClick={() => onAddRow()} />
        </>
      }
      // At most 64rem of lines, and the scroll bar at the edge of the page.
      className="h-full px-[max(0px,calc(50%-32rem))]"
      count={rows.length}
      estimatedSize={56}
      keyOf={index => rows[index]!.id}
    >
      {index => {
        // VirtualStack gets rows.length as its count, so there is a row for each index it asks
        // for.
        const row = rows[index]!
        return (
          <article className="flex min-h-12 flex-col justify-center border-b px-3 py-2">
            <h2 className="truncate font-medium">{recordTitle(row, titleField)}</h2>
            <div className="flex flex-wrap gap-x-4 gap-y-0.5">
              <RecordValues fields={summary} row={row} />
            </div>
          </article>
        )
      }}
    </VirtualStack>
  )
}
