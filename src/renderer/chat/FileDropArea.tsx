import { type DragEvent, type ReactNode, useRef, useState } from 'react'
import { useComposerBridge } from './composer/index.ts'

const carriesFiles = (event: DragEvent) => event.dataTransfer.types.includes('Files')

/** Takes files that are dropped anywhere on a chat into its message box. */
export function FileDropArea({ children }: { children: ReactNode }) {
  const composer = useComposerBridge()
  const [isOver, setIsOver] = useState(false)
  // The pointer enters each element inside before it leaves the one around it.
  const depth = useRef(0)
  const end = () => {
    depth.current = 0
    setIsOver(false)
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the message box has a button that does the same
    <div
      className="relative flex min-h-0 flex-1 flex-col"
      onDragEnter={event => {
        if (!carriesFiles(event)) return
        depth.current += 1
        setIsOver(true)
      }}
      onDragLeave={event => {
        if (!carriesFiles(event)) return
        depth.current -= 1
        if (depth.current <= 0) end()
      }}
      onDragOver={event => {
        if (!carriesFiles(event)) return
        event.preventDefault()
        event.dataTransfer.dropEffect = 'copy'
      }}
      onDrop={event => {
        end()
        if (!carriesFiles(event)) return
        event.preventDefault()
        composer.current?.addFiles([...event.dataTransfer.files])
      }}
    >
      {children}
      {isOver && (
        <div className="pointer-events-none absolute inset-2 z-20 flex animate-fade-in items-center justify-center rounded-xl border-2 border-ring border-dashed bg-background/85 font-medium">
          Drop files to attach them
        </div>
      )}
    </div>
  )
}
