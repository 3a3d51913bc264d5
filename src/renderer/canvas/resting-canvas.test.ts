import { createTLStore, defaultShapeTools, defaultShapeUtils, defaultTools, Editor } from 'tldraw'
import { afterEach, expect, test, vi } from 'vitest'
import { restWhileNothingHappens } from './resting-canvas.ts'

afterEach(() => void vi.useRealTimers())

test('a canvas rests while nothing happens, and wakes for an event and for whoever waits for a frame', () => {
  vi.useFakeTimers()
  const options = { bindingUtils: [], shapeUtils: defaultShapeUtils }
  const editor = new Editor({
    ...options,
    getContainer: () => document.body,
    initialState: 'select',
    store: createTLStore(options),
    tools: [...defaultTools, ...defaultShapeTools],
  })
  let frames = 0
  editor.on('frame', () => frames++)
  const stop = restWhileNothingHappens(editor)
  const framesWithin = (time: number) => {
    const before = frames
    vi.advanceTimersByTime(time)
    return frames - before
  }
  const keys = { accelKey: false, altKey: false, ctrlKey: false, metaKey: false, shiftKey: false }
  const turnWheel = (y: number) =>
    editor.dispatch({
      ...keys,
      delta: { x: 0, y, z: 0 },
      name: 'wheel',
      point: { x: 9, y: 9, z: 0 },
      type: 'wheel',
    })
  expect(framesWithin(900)).toBeGreaterThan(10)
  vi.advanceTimersByTime(1000)
  expect(framesWithin(1000)).toBe(0)

  turnWheel(-50)
  expect(framesWithin(500)).toBeGreaterThan(5)
  expect(editor.getCamera().y).toBe(-50)
  vi.advanceTimersByTime(3000)
  expect(framesWithin(1000)).toBe(0)

  editor.setCamera({ x: 300, y: 0, z: 1 }, { animation: { duration: 200 } })
  vi.advanceTimersByTime(2000)
  expect(editor.getCamera().x).toBe(300)

  // A tool that is at work needs its frames, however still the pointer is held.
  editor.setCurrentTool('select.brushing', {})
  turnWheel(0)
  vi.advanceTimersByTime(5000)
  expect(framesWithin(1000)).toBeGreaterThan(10)
  stop()
  editor.dispose()
  expect(framesWithin(1000)).toBe(0)
})
