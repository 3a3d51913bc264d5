/*
 * Shows the agent's thoughts in a Disclosure whose open state is held here, so that the stream and
 * the user can both set it.
 */
import { BrainIcon } from 'lucide-react'
import { useState } from 'react'
import { Shimmer } from '../../../controls/Shimmer.tsx'
import { Disclosure } from './Disclosure.tsx'

/** What the agent thinks: open while it thinks, unless the user says otherwise. */
export function ThoughtProcess({ isStreaming, text }: { isStreaming: boolean; text: string }) {
  const [isOpen, setOpen] = useState(isStreaming)
  const [wasStreaming, setWasStreaming] = useState(isStreaming)
  // Setting state while rendering works only behind such a comparison: React renders again at
  // once, and the next pass finds both values equal. Each change of isStreaming overrides the
  // user's choice; between changes the user's clicks stand.
  if (wasStreaming !== isStreaming) {
    setWasStreaming(isStreaming)
    setOpen(isStreaming)
  }
  return (
    <Disclosure
      icon={BrainIcon}
      isOpen={isOpen}
      summary={isStreaming ? <Shimmer>Thought process</Shimmer> : 'Thought process'}
      onOpenChange={setOpen}
    >
      <p className="whitespace-pre-wrap text-muted-foreground leading-5">{text.trim()}</p>
    </Disclosure>
  )
}
