/*
 * Offers the raw answer of an agent below the card's content, to be unfolded or copied. Whether it
 * is unfolded is kept only in this component and not in the canvas, so it is neither saved with
 * the shape nor undone.
 */
import { CheckIcon, CopyIcon } from 'lucide-react'
import { useState } from 'react'
import type { Editor } from 'tldraw'
import { useCopy } from '../../../base/use-copy.ts'
import { Button } from '../../../controls/button.tsx'
import { ownInput, SCROLLS } from './own-input.ts'

/** What the agent has answered where that was no interface. */
export function FlowNodeRawOutputPanel({ editor, text }: { editor: Editor; text: string }) {
  // Starts folded, and the text is put into the page only once it is shown. Copying does not
  // depend on it: the whole text is taken from the prop.
  const [isShown, setShown] = useState(false)
  const { copy, isCopied } = useCopy()
  return (
    <div className="flex shrink-0 flex-col gap-1" {...ownInput(editor)}>
      <div className="flex items-center gap-1">
        <Button aria-expanded={isShown} size="sm" variant="ghost" onClick={() => setShown(!isShown)}>
          {isShown ? 'Hide raw generation result' : 'View raw generation result'}
        </Button>
        <Button
          aria-label="Copy raw generation result"
          size="icon-sm"
          title="Copy raw generation result"
          variant="ghost"
          onClick={() => copy(text)}
        >
          {isCopied ? <CheckIcon /> : <CopyIcon />}
        </Button>
      </div>
      {isShown && (
        <pre className="canvas-flow-card__raw" {...SCROLLS}>
          {text}
        </pre>
      )}
    </div>
  )
}
