/*
 * Draws records as a grid of cards, each with a cover, a title and further values. The width of
 * the frame decides how many cards stand beside each other, and an item of the VirtualStack is a
 * whole line of cards, so the rows are cut into lines by that number. The button that adds a
 * record takes the place after the last card, which is why one place more than there are rows is
 * counted.
 */
import { ImageIcon, PlusIcon } from 'lucide-react'
import { memo, useLayoutEffect, useRef, useState } from 'react'
import type { AttachmentItem, MultiTableField, MultiTableRow } from '../../../shared/multi-table/index.ts'
import { AttachmentImage } from '../cells/AttachmentImage.tsx'
import type { ViewLayoutProps } from '../editor-types.ts'
import { whileRowsAreMeasured } from '../use-grid-focus.ts'
import { coverOf, galleryCoverField } from './gallery-cover.ts'
import { RecordValues } from './RecordValues.tsx'
import { recordTitle, summaryFieldsOf, titleFieldOf } from './record-summary.ts'
import { VirtualStack } from './VirtualStack.tsx'

/**
 * In pixels, as both are compared with clientWidth. GAP has to match the gap-3 between the cards
 * of a line, 12 pixels at the usual root font size, or the number of columns is off.
 */
const MIN_CARD_WIDTH = 220
const GAP = 12

export function GalleryView({ fields, onAddRow, rows, view }: ViewLayoutProps) {
  const frame = useRef<HTMLDivElement>(null)
  const columns = useColumnCount(frame)
  const coverField = galleryCoverField(fields, view)
  const titleField = titleFieldOf(fields, view.titleFieldId)
  const summary = summaryFieldsOf(fields, titleField)
  const lineStyle = { gridTemplateColumns: `repeat(${columns}, minmax(0, 1fr))` }
  const button = useRef<HTMLButtonElement>(null)

  function addRecord() {
    // Read before the record is added, since the button with the focus may be gone afterwards.
    const hasKeyboard = button.current === document.activeElement
    onAddRow()
    // Behind a full line it is another button, on the next one, and the table has kept the keyboard for it.
    whileRowsAreMeasured(() => {
      // The focus moves only from an element around the button, or from the button itself. If it
      // has gone elsewhere meanwhile, it stays there, and for a button that isn't drawn
      // contains(null) is false.
      if (hasKeyboard && document.activeElement?.contains(button.current))
        button.current?.focus({ preventScroll: true })
      button.current?.scrollIntoView({ block: 'nearest' })
    })
  }

  return (
    <div ref={frame} className="h-full min-h-0">
      <VirtualStack
        // Every card stands elsewhere once there is another number of columns.
        key={columns}
        className="h-full"
        // The button comes after the last card, on a line of its own when that one is full.
        count={Math.ceil((rows.length + 1) / columns)}
        estimatedSize={260}
        gap={GAP}
        keyOf={String}
      >
        {line => {
          const shown = rows.slice(line * columns, (line + 1) * columns)
          return (
            <div className="grid gap-3 p-px" style={lineStyle}>
              {shown.map(row => (
                <GalleryCard
                  key={row.id}
                  coverField={coverField}
                  row={row}
                  summary={summary}
                  titleField={titleField}
                />
              ))}
              {shown.length < columns && (
                <button
                  ref={button}
                  className="focus-ring flex h-32 items-center justify-center gap-1.5 rounded-lg border border-dashed text-muted-foreground hover:bg-accent"
                  type="button"
                  onClick={addRecord}
                >
                  <PlusIcon aria-hidden className="size-4" />
                  New record
                </button>
              )}
            </div>
          )
        }}
      </VirtualStack>
    </div>
  )
}

/** As many cards as fit beside each other. */
function useColumnCount(frame: React.RefObject<HTMLElement | null>): number {
  const [columns, setColumns] = useState(1)
  useLayoutEffect(() => {
    const element = frame.current
    if (!element) return
    // n cards need n * 220 + (n - 1) * 12 pixels, so one gap is added to the width before
    // dividing: 700 gives floor(712 / 232) = 3. The result is at least 1, as GalleryView divides
    // by it.
    const measure = () =>
      setColumns(Math.max(1, Math.floor((element.clientWidth + GAP) / (MIN_CARD_WIDTH + GAP))))
    // Measured in the layout effect, before the browser paints, so the single column of the
    // initial state isn't seen.
    measure()
    const observer = new ResizeObserver(measure)
    observer.observe(element)
    return () => observer.disconnect()
  }, [frame])
  return columns
}

interface GalleryCardProps {
  coverField: MultiTableField | undefined
  row: MultiTableRow
  summary: MultiTableField[]
  titleField: MultiTableField | undefined
}

const GalleryCard = memo(function GalleryCard(props: GalleryCardProps) {
  const { coverField, row, summary, titleField } = props
  return (
    <article className="overflow-hidden rounded-lg border bg-card text-card-foreground shadow-raised">
      <GalleryCover cover={coverOf(row, coverField)} />
      <div className="flex flex-col gap-0.5 px-3 py-2">
        <h2 className="truncate font-medium">{recordTitle(row, titleField)}</h2>
        <RecordValues fields={summary} row={row} />
      </div>
    </article>
  )
})

function GalleryCover({ cover }: { cover: AttachmentItem | undefined }) {
  // Serves a record without a cover and as the fallback of AttachmentImage. It has the same 4/3
  // shape as the picture, so the card keeps its height either way.
  const placeholder = (
    <div className="flex aspect-4/3 items-center justify-center bg-muted">
      <ImageIcon aria-hidden className="size-6 text-muted-foreground" />
    </div>
  )
  if (!cover) return placeholder
  return (
    <AttachmentImage
      alt=""
      attachment={cover}
      className="aspect-4/3 w-full object-cover"
      fallback={placeholder}
    />
  )
}
