import ExcelJS from 'exceljs'
import JSZip from 'jszip'
import { expect, test, vi } from 'vitest'
import type { WorkbookReply, WorkbookRequest } from './workbook.ts'

/** Opens a workbook as the page does, and answers its first sheet with its first row. */
async function open(content: Blob) {
  const told = vi.fn()
  vi.stubGlobal('postMessage', told)
  await import('./workbook.worker.ts')
  const ask = async (data: WorkbookRequest) => {
    told.mockClear()
    dispatchEvent(new MessageEvent('message', { data }))
    await vi.waitFor(() => expect(told).toHaveBeenCalled())
    return told.mock.lastCall![0] as WorkbookReply
  }
  const opened = await ask({ content, type: 'open' })
  const answer = await ask({ first: 0, last: 0, sheet: 0, type: 'rows' })
  if (opened.type !== 'opened' || answer.type !== 'rows') throw new Error('The workbook was not read.')
  return { cells: answer.rows[0]!, sheet: opened.sheets[0]! }
}

test('a link leads to a place in the workbook or to the web, and nowhere else', async () => {
  const book = new ExcelJS.Workbook()
  const sheet = book.addWorksheet('Budget')
  const addresses = ['https://a.b/', 'https://a.b/', 'javascript:alert(1)', 'file:///etc/passwd']
  sheet.addRow(addresses.map(hyperlink => ({ hyperlink, text: 'who comes' })))
  book.addWorksheet('Guests').addRow(['Ada'])
  const file = await JSZip.loadAsync(await book.xlsx.writeBuffer())
  const name = 'xl/worksheets/sheet1.xml'
  const xml = await file.file(name)!.async('string')
  // As Excel writes them.
  file.file(name, xml.replace(/(<hyperlink ref="A1") r:id="[^"]*"/, '$1 location="Guests!A1"'))

  const { cells } = await open(await file.generateAsync({ type: 'blob' }))
  expect(cells.map(({ link, place }) => link ?? place)).toEqual([
    { column: 0, row: 0, sheet: 1 },
    'https://a.b/',
    undefined,
    undefined,
  ])
})

test('a row is as high as its text needs where the file leaves that open', async () => {
  const book = new ExcelJS.Workbook()
  const sheet = book.addWorksheet('Notes')
  const [long, short, fixed] = ['word '.repeat(40), 'word', 'word '.repeat(40)].map(text =>
    sheet.addRow([text]),
  )
  for (const row of [long, short, fixed]) row!.alignment = { wrapText: true }
  // A hidden column has no say in it.
  sheet.getCell('B2').value = 'word '.repeat(40)
  sheet.getColumn(2).hidden = true
  fixed!.height = 15
  const { rowHeights } = (await open(new Blob([await book.xlsx.writeBuffer()]))).sheet
  expect([...rowHeights]).toEqual([expect.any(Number), 21, 20])
  expect(rowHeights[0]).toBeGreaterThan(200)
})
