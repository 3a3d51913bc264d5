import { createHash } from 'node:crypto'
import { createReadStream, createWriteStream } from 'node:fs'
import { mkdir, open, rename, writeFile } from 'node:fs/promises'
import path from 'node:path'
import { Transform } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { StoreFixture } from '../src/main/project/store-fixture.ts'
import { compare, timeInTurns, within } from './figures.ts'

let fixture: StoreFixture
let projectId: string
beforeAll(async () => {
  fixture = await StoreFixture.create()
  projectId = (await fixture.open()).projectId
})
afterAll(() => fixture.remove())

async function time(work: () => Promise<unknown>): Promise<number> {
  const start = performance.now()
  await work()
  return performance.now() - start
}

it('stores 10,000 small assets', async () => {
  await mkdir(fixture.path('bare'))
  let stored = 0
  let bare = 0
  const thousands: { ours: number; baseline: number }[] = []
  for (let thousand = 0; thousand < 10; thousand++)
    thousands.push(
      await timeInTurns(10, {
        baseline: async () => {
          for (let count = 0; count < 100; count++) {
            const content = Buffer.from(`bare ${bare++}`.repeat(100))
            const name = fixture.path('bare', createHash('sha256').update(content).digest('hex'))
            await writeFile(`${name}.tmp`, content)
            await rename(`${name}.tmp`, name)
          }
        },
        ours: async () => {
          for (let count = 0; count < 100; count++) {
            const content = Buffer.from(`asset ${stored++}`.repeat(100))
            await fixture.store.saveAsset(projectId, { content, mimeType: 'image/png' })
          }
        },
      }),
    )
  const total = (name: 'ours' | 'baseline') => thousands.reduce((sum, times) => sum + times[name], 0)
  compare('10,000 small assets', { baseline: total('baseline'), limit: 5, ours: total('ours') })
  compare('the last thousand beside the first', {
    baseline: thousands[0]!.ours,
    limit: 1.3,
    ours: thousands.at(-1)!.ours,
  })
})
