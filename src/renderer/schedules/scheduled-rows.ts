/**
 * Shares a list's height among groups of rows. Each open group that isn't empty gets one row, even
 * if the height is too small, and the rest is handed out from the top. Without a height, open
 * groups show everything.
 */
export interface RowGroup {
  isOpen: boolean
  size: number
}

const PADDING = 16
const HEADING = 32
const GAP = 4
const MORE = 32

/** How many rows of each group fit into the list, which doesn't scroll until the user asks for more. */
export function allocateScheduledRows(
  groups: readonly RowGroup[],
  height: number | undefined,
  rowHeight: number,
): number[] {
  const isOpen = ({ isOpen, size }: RowGroup) => isOpen && size > 0
  const all = groups.map(group => (isOpen(group) ? group.size : 0))
  if (height === undefined) return all
  const open = groups.filter(isOpen).length
  const headings = groups.filter(({ size }) => size > 0).length
  const fixed = PADDING + HEADING * headings + GAP * Math.max(0, headings - 1) + GAP * open
  let moreLines = 0
  let rows = all
  for (let pass = 0; pass <= open; pass += 1) {
    let free = Math.max(open, Math.floor((height - fixed - MORE * moreLines) / rowHeight)) - open
    rows = all.map(size => Math.min(1, size))
    rows = rows.map((given, index) => {
      const more = Math.min(Math.max(0, free), all[index]! - given)
      free -= more
      return given + more
    })
    // Each group that hides rows needs a line of its own, which takes space and may hide more. So
    // the sharing is repeated until enough lines are reserved.
    const hiding = rows.filter((given, index) => given < all[index]!).length
    if (hiding <= moreLines) break
    moreLines = hiding
  }
  return rows
}
