import ExcelJS from 'exceljs'
import JSZip from 'jszip'
import { expect, test, vi } from 'vitest'
import type { WorkbookReply, WorkbookRequest } from './workbook.ts'

test('a link to a place in the workbook leads there', async () => {
  const book = new ExcelJS.Workbook()
  book.addWorksheet('Budget').getCell('A1').value = { hyperlink: 'https://a.b/', text: 'who comes' }
  book.addWorksheet('Guests').addRow(['Ada'])
  const file = await JSZip.loadAsync(await book.xlsx.writeBuffer())
  const name = 'xl/worksheets/sheet1.xml'
  const sheet = await file.file(name)!.async('string')
  // As Excel writes them.
  file.file(name, sheet.replace(/(<hyperlink ref="A1") r:id="[^"]*"/, '$1 location="Guests!A1"'))

  const told = vi.fn()
  vi.stubGlobal('postMessage', told)
  await import('./workbook.worker.ts')
  const ask = async (data: WorkbookRequest) => {
    told.mockClear()
    dispatchEvent(new MessageEvent('message', { data }))
    await vi.waitFor(() => expect(told).toHaveBeenCalled())
    return told.mock.lastCall![0] as WorkbookReply
  }
  await ask({ content: await file.generateAsync({ type: 'arraybuffer' }), type: 'open' })
  const place = { column: 0, row: 0, sheet: 1 }
  expect(await ask({ first: 0, last: 0, sheet: 0, type: 'rows' })).toMatchObject({ rows: [[{ place }]] })
})
