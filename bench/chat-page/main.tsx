import { createRoot } from 'react-dom/client'
import { TooltipProvider } from '../../src/renderer/controls/tooltip.tsx'
import type { NextRun } from './main-process.worker.ts'
import '../../src/renderer/shell/page.css'

const main = new Worker(new URL('./main-process.worker.ts', import.meta.url), { type: 'module' })
/** When the page last heard of the main process. */
let lastMessageAt = 0
// The page's client offers its port as soon as it is loaded.
addEventListener('message', ({ ports: [port] }) => {
  if (port) main.postMessage(null, [port])
})

// The bridge script's place: nobody answers, and every subscription has its end.
Object.assign(globalThis, { browser: new Proxy({}, { get: () => () => () => undefined }) })

const { AgentTabChat } = await import('../../src/renderer/chat/index.ts')
const { showWorkspace, workspaceFromRecord } = await import('../../src/renderer/shell/workspace-store.ts')
const { ipc } = await import('../../src/renderer/shell/ipc.ts')
ipc.clientPort.addEventListener('message', () => {
  lastMessageAt = performance.now()
})

const root = createRoot(document.querySelector('#app')!)
const frame = () => new Promise(requestAnimationFrame)

/** Waits until the end of the transcript says so and is painted. */
async function shown(text: string): Promise<number> {
  const isShown = () => {
    const last = [...document.querySelectorAll('[role="log"] article')].at(-1)
    return last?.textContent?.slice(-400).includes(text)
  }
  while (!isShown()) await frame()
  await frame()
  return performance.now()
}

async function open(messageCount: number): Promise<void> {
  const id = `bench-${crypto.randomUUID().slice(0, 8)}-${messageCount}`
  const tab = { id, kind: 'agent' as const, title: 'Long chat' }
  showWorkspace(
    workspaceFromRecord('bench', '/bench', {
      activeTabId: id,
      groups: [],
      layout: {},
      schemaVersion: 1,
      tabs: [tab],
    } as never),
  )
  root.render(
    <TooltipProvider>
      <div className="flex h-full flex-col">
        <AgentTabChat key={id} active location="tasks" tab={tab} />
      </div>
    </TooltipProvider>,
  )
}

Object.assign(globalThis, {
  chat: {
    open,
    /** From opening a conversation until its newest message is seen. */
    async timeOpening(messageCount: number): Promise<number> {
      const start = performance.now()
      await open(messageCount)
      return (await shown('The newest message.')) - start
    },
    nextRun: (run: NextRun) => main.postMessage(run),
    /** How long after the last event of a run its end is seen. */
    timeEnd: async (text: string) => (await shown(text)) - lastMessageAt,
    shown,
  },
})
