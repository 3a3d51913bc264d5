/** Merged cells may reach as far: a stranger's table would have a billion columns otherwise, and hold the page up. */
const MAX_MERGED_COLUMNS = 100

export interface PlacedCell {
  cell: Element
  /** Where it stands in its row, beside cells of the rows above that reach down to it. */
  column: number
  height: number
  width: number
}

export interface PlacedRow {
  cells: PlacedCell[]
  /** How many places it has, with those at its end that cells of the rows above take. */
  length: number
}

/** Where the cells of a page's table stand. */
export function placeCells(rows: readonly Element[]): PlacedRow[] {
  /** By column, the first row that is free there. */
  const free: number[] = []
  return rows.map((row, index) => {
    let column = 0
    const skipTaken = () => {
      while ((free[column] ?? 0) > index) column++
    }
    const cells = [...row.children].map((cell): PlacedCell => {
      skipTaken()
      const start = column
      const width = Math.max(1, Math.min(spanOf(cell, 'colspan') || 1, MAX_MERGED_COLUMNS - start))
      // None means all that follow.
      const down = Math.min(spanOf(cell, 'rowspan') || Infinity, rows.length - index)
      const height = start < MAX_MERGED_COLUMNS ? down : 1
      for (; column < start + width; column++) free[column] = index + height
      return { cell, column: start, height, width }
    })
    skipTaken()
    return { cells, length: column }
  })
}

function spanOf(cell: Element, name: 'colspan' | 'rowspan'): number {
  const span = Number.parseInt(cell.getAttribute(name) ?? '1', 10)
  return span >= 0 ? span : 1
}

/** For whoever takes the numbers of a stranger's page as they are. */
export function limitMergedCells(html: string): string {
  // What is read and written anew may lose something, so nearly every page stays as it came.
  if (!/(?:col|row)span\s*=\s*["']?\d{3}/i.test(html)) return html
  const { body } = new DOMParser().parseFromString(html, 'text/html')
  for (const table of body.querySelectorAll('table')) {
    for (const { cell, height, width } of placeCells([...table.rows]).flatMap(row => row.cells)) {
      cell.setAttribute('colspan', String(width))
      cell.setAttribute('rowspan', String(height))
    }
  }
  return body.innerHTML
}
