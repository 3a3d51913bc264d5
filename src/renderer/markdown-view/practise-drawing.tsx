import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { inAdvance } from '../base/on-demand.ts'
import { MessageResponse } from './MessageResponse.tsx'

/** What agents write most. */
const SAMPLES = [
  '## The plan\n\nFirst, **decide** what to `launch`, and then [where](https://example.com).',
  '- the *first* point\n- `snake_case`\n  1. one <b>more</b>\n- [ ] to do',
  '| Step | Cost |\n| --- | ---: |\n| Write | 200 |',
  '```\nnpm test\n```\n\n> It is done.',
]
const ROUNDS = 4

/**
 * The browser runs the parser of a text ten times slower the first times than later. So some texts that nobody sees are
 * drawn in the user's pauses, before he opens his first long chat or gets his first answer.
 */
export function practiseDrawing(): void {
  for (let round = 0; round < ROUNDS; round++) for (const sample of SAMPLES) inAdvance(() => drawOnce(sample))
}

async function drawOnce(text: string): Promise<void> {
  const root = createRoot(document.createElement('div'))
  flushSync(() => root.render(<MessageResponse>{text}</MessageResponse>))
  root.unmount()
}
