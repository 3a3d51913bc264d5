/*
 * Draws a small ghost button that calls `onClick`; what happens then is up to the caller.
 */
import { ArrowLeftIcon } from 'lucide-react'
import { Button } from '../../controls/button.tsx'

export function BackToHome({ onClick }: { onClick: () => void }) {
  return (
    <Button className="-ml-2 self-start" size="sm" variant="ghost" onClick={onClick}>
      <ArrowLeftIcon />
      Back to Home
    </Button>
  )
}
