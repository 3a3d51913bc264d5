import { expect, it, vi } from 'vitest'
import type { WorkbookRequest } from './workbook.ts'
import { WorkbookReader } from './workbook-reader.ts'

const ended = vi.fn()

class OpensAtOnce {
  onmessage?: (event: { data: unknown }) => void
  terminate = () => ended(this)
  postMessage({ type }: WorkbookRequest) {
    const sheet = { columnWidths: [1], merges: [], name: 'Sheet', rowHeights: [1] }
    const data =
      type === 'open' ? { sheets: [sheet], type: 'opened' } : { first: 0, rows: [[]], sheet: 0, type: 'rows' }
    queueMicrotask(() => this.onmessage?.({ data }))
  }
}

it('large workbooks give back their memory when others are opened, and are read again when they are looked at', async () => {
  vi.stubGlobal('Worker', OpensAtOnce)
  const open = async () => {
    const { signal } = new AbortController()
    return (await WorkbookReader.open(new ArrayBuffer(42_000_000), signal)).reader
  }
  const first = await open()
  await open()
  expect(ended).not.toHaveBeenCalled()
  await open()
  expect(ended).toHaveBeenCalledOnce()
  expect(first.row(0, 0)).toBeUndefined()
  await vi.waitFor(() => expect(first.row(0, 0)).toEqual([]))
  expect(ended).toHaveBeenCalledTimes(2)
})
