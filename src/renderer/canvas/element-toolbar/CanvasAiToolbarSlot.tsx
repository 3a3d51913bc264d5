import { type ReactNode, useState } from 'react'
import { CanvasAiChatControl } from './CanvasAiChatControl.tsx'

/** The controls of a toolbar, with the AI control behind them. While that is being typed in, it stands alone. */
export function CanvasAiToolbarSlot({
  children,
  className,
  resetKey,
  trailing,
}: {
  children?: ReactNode
  className?: string
  /** Names what is selected. Another one closes the prompt. */
  resetKey: string
  trailing?: ReactNode
}) {
  const [mode, setMode] = useState<'idle' | 'prompt'>('idle')
  const isIdle = mode === 'idle'
  return (
    <>
      {isIdle && children}
      <CanvasAiChatControl className={className} resetKey={resetKey} onModeChange={setMode} />
      {isIdle && trailing}
    </>
  )
}
