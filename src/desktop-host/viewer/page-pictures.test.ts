/*
 * Drives PagePictures with a simulated page, so that a test decides when a frame arrives and what
 * each look brings. The stub keeps the resolver of each picture asked for, and calling it hands
 * the data over. That a further look begins shows that the one before has been dealt with.
 */
import { expect, onTestFinished, test } from 'vitest'
import type { Fields } from '../devtools-pipe.ts'
import type { WebContents } from '../web-contents.ts'
import { PagePictures } from './page-pictures.ts'

/** A page of the application, or of the web, whose browser does what the test says. */
function openPage({ isOurs }: { isOurs: boolean }) {
  const looks: ((data: string) => void)[] = []
  const formats: string[] = []
  let receive = (_frame: Fields) => {}
  const session = {
    on(_event: string, listener: typeof receive) {
      receive = listener
      return () => {}
    },
    tell: (method: string, { format }: Fields = {}) =>
      method === 'Page.startScreencast' && formats.push(format),
  }
  const page = {
    id: 1,
    session: { handlers: isOurs ? new Map() : undefined },
    attached: Promise.resolve({ session }),
    takePicture: () => new Promise(resolve => looks.push(resolve)),
  }
  const shown: unknown[] = []
  const pictures = new PagePictures(page as unknown as WebContents, (_told, picture) => shown.push(picture))
  onTestFinished(() => pictures.end())
  // Frames carry their time in seconds, since PagePictures multiplies it by 1000.
  const send = (data: string) => receive({ data, sessionId: 1, metadata: { timestamp: Date.now() / 1000 } })
  return { looks, formats, shown, send }
}

test('what changes while the browser repeats a known picture is seen, too', async () => {
  const { looks, shown, send } = openPage({ isOurs: true })
  await expect.poll(() => looks.length).toBe(1)
  looks[0]!('before')
  await expect.poll(() => looks.length).toBe(2)
  // It equals what is shown, so it is dropped and must not make the open look count as outdated.
  send('before')
  looks[1]!('after')
  await expect.poll(() => shown).toEqual(['before', 'after'])
})

test.each([
  ['a page of the web', false, ['png', 'jpeg', 'png']],
  ['the application', true, ['png']],
])('photographs in %s are packed as suits them, for as long as they are there', async (_, isOurs, wanted) => {
  const { looks, formats, send } = openPage({ isOurs })
  await expect.poll(() => formats).toEqual(['png'])
  // At a density of 1 these 1,100,000 characters pass the PNG limit of 750,000; the four of the
  // next look fall below half of it.
  send('photograph '.repeat(100_000))
  await expect.poll(() => looks.length).toBe(1)
  looks[0]!('text')
  await expect.poll(() => looks.length).toBe(2)
  expect(formats).toEqual(wanted)
})
