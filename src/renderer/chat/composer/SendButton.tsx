import { ArrowUpIcon, SquareIcon } from 'lucide-react'
import { Button } from '../../controls/button.tsx'
import { Spinner } from '../../controls/spinner.tsx'

export interface SendButtonProps {
  disabled: boolean
  isEmpty: boolean
  /** It waits for an attachment. */
  isSending: boolean
  isStreaming: boolean
  onStop: () => void
}

/** Submits the form around it. While a turn runs and nothing is written, it stops the turn. */
export function SendButton({ disabled, isEmpty, isSending, isStreaming, onStop }: SendButtonProps) {
  if (isStreaming && isEmpty) {
    return (
      <Button
        aria-label="Stop generating"
        className="rounded-lg"
        size="icon"
        title="Stop generating"
        onClick={onStop}
      >
        <SquareIcon className="size-3 fill-current" />
      </Button>
    )
  }
  const label = isStreaming ? 'Queue message' : 'Send'
  return (
    <Button
      aria-label={label}
      className="rounded-lg"
      disabled={disabled}
      size="icon"
      title={label}
      type="submit"
    >
      {isSending ? <Spinner aria-label="Preparing attachments" /> : <ArrowUpIcon />}
    </Button>
  )
}
