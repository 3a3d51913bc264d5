import { expect, test } from 'vitest'
import type { Fields } from '../devtools-pipe.ts'
import type { WebContents } from '../web-contents.ts'
import { PagePictures } from './page-pictures.ts'

test('what changes while the browser repeats a known picture is seen, too', async () => {
  const looks: ((data: string) => void)[] = []
  let receive = (_frame: Fields) => {}
  const session = {
    on(_event: string, listener: typeof receive) {
      receive = listener
      return () => {}
    },
    tell() {},
    send: () => new Promise(resolve => looks.push(data => resolve({ data }))),
  }
  const page = { id: 1, session: { handlers: new Map() }, attached: Promise.resolve({ session }) }
  const shown: unknown[] = []
  const pictures = new PagePictures(page as unknown as WebContents, (_told, picture) => shown.push(picture))
  await expect.poll(() => looks.length).toBe(1)
  looks[0]!('before')
  await expect.poll(() => looks.length).toBe(2)
  receive({ data: 'before', sessionId: 1, metadata: { timestamp: Date.now() / 1000 } })
  looks[1]!('after')
  await expect.poll(() => shown).toEqual(['before', 'after'])
  pictures.end()
})
