import type { Fields } from './devtools-pipe.ts'

const PAPERS: Record<string, [number, number]> = {
  A3: [11.7, 16.54],
  A4: [8.27, 11.7],
  A5: [5.83, 8.27],
  Legal: [8.5, 14],
  Letter: [8.5, 11],
  Tabloid: [11, 17],
}

/** Both count in inches, but Electron names papers and keeps the margins in an object of their own. */
export function pdfOptions(options: Fields): Fields {
  const { pageSize = 'Letter', margins = {}, pageRanges = '', ...rest } = options
  const [paperWidth, paperHeight] =
    typeof pageSize === 'string' ? (PAPERS[pageSize] ?? PAPERS.Letter!) : [pageSize.width, pageSize.height]
  const side = (name: string) => (margins.marginType === 'none' ? 0 : margins[name])
  return {
    ...rest,
    pageRanges,
    paperWidth,
    paperHeight,
    marginTop: side('top'),
    marginBottom: side('bottom'),
    marginLeft: side('left'),
    marginRight: side('right'),
  }
}
