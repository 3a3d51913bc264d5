/*
 * Checks how permission questions are asked, remembered and refused, with Electron's message box
 * replaced by one that records each question and gives a preset answer. Each test imports the
 * module afresh, so answers from one don't reach the next.
 */
import { beforeEach, expect, it, vi } from 'vitest'

/**
 * Hoisted, because `vi.mock` factories are moved above ordinary declarations.
 */
const questions = vi.hoisted(() => ({ answer: 1, asked: [] as string[] }))
vi.mock('electron', () => ({
  dialog: {
    showMessageBox: async (_window: unknown, { message }: { message: string }) => {
      questions.asked.push(message)
      return { response: questions.answer }
    },
  },
}))
vi.mock('../windows/ipc-context.ts', () => ({ IPC_CONTEXT: { mainWindow: {} } }))

beforeEach(() => {
  vi.resetModules()
  questions.asked.length = 0
})

it.each([
  [1, true],
  [0, false],
])('asks once for each site and wish, and keeps to the answer %i', async (answer, allowed) => {
  const { isPermitted, permit } = await import('./page-permissions.ts')
  questions.answer = answer
  const place = { permission: 'geolocation', url: 'http://localhost:3000/map' }
  expect(isPermitted(place)).toBe(false)
  // The second call finds the first one's pending promise under the same key and waits for it, so
  // one question serves both.
  expect(await Promise.all([permit(place, true), permit(place, true)])).toEqual([allowed, allowed])
  expect(isPermitted({ ...place, url: 'http://localhost:3000' })).toBe(allowed)
  // Another port is another origin, and so has no answer yet.
  expect(isPermitted({ ...place, url: 'http://localhost:4000' })).toBe(false)
  const call = { media: ['audio', 'video'], permission: 'media', url: place.url }
  expect(await permit(call, true)).toBe(allowed)
  // Microphone and camera are stored under separate keys, so the camera alone is already answered.
  expect(await permit({ ...call, media: ['video'] }, true)).toBe(allowed)
  expect(questions.asked).toEqual([
    'localhost:3000 wants to know where you are.',
    'localhost:3000 wants to use your microphone and use your camera.',
  ])
})

it('asks for nothing that no page may do, nor for a page that nobody sees', async () => {
  const { permit } = await import('./page-permissions.ts')
  questions.answer = 1
  const url = 'https://site.example/'
  expect(await permit({ permission: 'fullscreen', url }, true)).toBe(true)
  expect(await permit({ permission: 'usb', url }, true)).toBe(false)
  expect(await permit({ permission: 'media', url }, true)).toBe(false)
  expect(await permit({ permission: 'notifications', url }, false)).toBe(false)
  expect(questions.asked).toEqual([])
  // The refusal for the unseen page was not stored, so the same wish can still be asked once the
  // page is seen.
  expect(await permit({ permission: 'notifications', url }, true)).toBe(true)
})
