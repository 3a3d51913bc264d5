import { ArrowUpIcon, SquareIcon } from 'lucide-react'
import { Button } from '../../controls/button.tsx'
import { Spinner } from '../../controls/spinner.tsx'

export interface SendButtonProps {
  disabled: boolean
  isEmpty: boolean
  /** It was pressed, and an attachment isn't stored yet. */
  isPreparing: boolean
  isStreaming: boolean
  onStop: () => void
}

/**
 * Submits the form around it. While a turn runs, the turn can be stopped at any time: whoever has to stop an agent in a
 * hurry can't first clear away what he is writing.
 */
export function SendButton({ disabled, isEmpty, isPreparing, isStreaming, onStop }: SendButtonProps) {
  const label = isStreaming ? 'Queue message' : 'Send'
  return (
    <>
      {isStreaming && <StopButton isAlone={isEmpty} onStop={onStop} />}
      {(!isStreaming || !isEmpty) && (
        <Button
          aria-label={label}
          className="rounded-lg"
          disabled={disabled}
          size="icon"
          title={label}
          type="submit"
        >
          {isPreparing ? <Spinner aria-label="Preparing attachments" /> : <ArrowUpIcon />}
        </Button>
      )}
    </>
  )
}

function StopButton({ isAlone, onStop }: { isAlone: boolean; onStop: () => void }) {
  return (
    <Button
      aria-label="Stop generating"
      className="rounded-lg"
      size="icon"
      title="Stop generating"
      variant={isAlone ? 'default' : 'secondary'}
      // What waits begins a turn at once, and a double click isn't meant for that one. Who goes on pressing stops it, too.
      onClick={event => event.detail !== 2 && onStop()}
    >
      <SquareIcon className="size-3 fill-current" />
    </Button>
  )
}
