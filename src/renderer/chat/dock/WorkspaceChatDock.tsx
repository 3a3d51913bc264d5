import { Suspense, useCallback, useEffect, useLayoutEffect, useRef, useState } from 'react'
import type { ChatScopeKey } from '../../../shared/tasks/chat-scope.ts'
import { agentDirectory } from '../../agents/agent-directory.ts'
import { trackSurfaceUsed } from '../../base/analytics.ts'
import { ipc } from '../../base/ipc.ts'
import { onDemand } from '../../base/on-demand.ts'
import { StoresPaused, useStoreValue } from '../../base/value-store.ts'
import { onWindowEvent } from '../../base/window-events.ts'
import { cn } from '../../controls/cn.ts'
import {
  changeChatFrame,
  chatFrame,
  fitChatWidth,
  hideChatWithoutRoom,
  revealChat,
} from '../../surface/chat-frame.ts'
import { PanelResizeHandle } from '../../surface/PanelResizeHandle.tsx'
import {
  chatWidthBounds,
  computeResizedPanelWidth,
  readVisibleSidebarWidth,
} from '../../surface/panel-widths.ts'
import type { ChatDockProps } from '../../surface/surface-props.ts'
import { useWorkspaceChat } from '../../workspace/workspace-chat.tsx'
import { useWorkspace } from '../../workspace/workspace-store.ts'
import { AgentSetUp } from './AgentSetUp.tsx'
import { ChatRequests } from './chat-requests.ts'
import { usePrewarmedAgent } from './prewarm.ts'
import { SideChats } from './side-chats.ts'

/** Drawing what was said takes several kits, and pages come into view without them. */
const ChatPanel = onDemand(() => import('./ChatPanel.tsx').then(panel => panel.ChatPanel))

/** The chat at the right edge of the window. It follows the page in view; what it is at goes on elsewhere. */
export function WorkspaceChatDock({ hidden }: ChatDockProps) {
  const projectId = useWorkspace(workspace => workspace?.projectId)
  const workspacePath = useWorkspace(workspace => workspace?.rootPath)
  if (projectId === undefined || workspacePath === undefined) return null
  return (
    <ProjectDock key={workspacePath} hidden={hidden} projectId={projectId} workspacePath={workspacePath} />
  )
}

interface ProjectChats {
  chats: SideChats
  requests: ChatRequests
}

function useProjectChats(projectId: string, workspacePath: string): ProjectChats | undefined {
  const [open, setOpen] = useState<ProjectChats>()
  const agentBridge = useWorkspaceChat(chat => chat.agentBridge)
  const chatScope = useWorkspaceChat(chat => chat.chatScope)
  const openChat = useWorkspaceChat(chat => chat.openChatForScope)
  const view = useRef({ agentBridge, chatScope })
  view.current = { agentBridge, chatScope }
  useEffect(() => {
    const chats = new SideChats({
      agents: agentDirectory,
      bridgeOf: scope => (view.current.chatScope === scope ? view.current.agentBridge : undefined),
      client: ipc.client,
      openChat: scope => {
        openChat(scope)
        changeChatFrame({ isSqueezedOut: false })
      },
      projectId,
      workspacePath,
    })
    const disconnect = chats.connect()
    setOpen({ chats, requests: new ChatRequests(chats, workspacePath) })
    return disconnect
  }, [openChat, projectId, workspacePath])
  return open
}

function ProjectDock({
  hidden,
  projectId,
  workspacePath,
}: ChatDockProps & { projectId: string; workspacePath: string }) {
  const project = useProjectChats(projectId, workspacePath)
  const chatScope = useWorkspaceChat(chat => chat.chatScope)
  const isOpen = useWorkspaceChat(chat => chat.chatOpen)
  const scope = hidden ? undefined : chatScope
  const isWanted = scope !== undefined && isOpen
  useLayoutEffect(() => {
    changeChatFrame({ isWanted })
    return () => changeChatFrame({ isWanted: false })
  }, [isWanted])
  // Only what comes into view with its chat open gives way. Whoever opens one wants to see it.
  const hasScope = scope !== undefined
  useLayoutEffect(() => {
    if (hasScope) hideChatWithoutRoom()
  }, [hasScope])
  useEffect(() => onWindowEvent('corvana:open-chat', revealChat), [])
  usePendingMessages(project?.requests, chatScope, workspacePath)
  usePrewarmedAgent(scope, projectId)
  return project ? (
    <>
      <DockFrame isWanted={isWanted} project={project} scope={scope} workspacePath={workspacePath} />
      <AgentSetUp agent={project.requests.unreadyAgent} />
    </>
  ) : null
}

/** Hands on what other views have written for a chat. Without one in view it waits. */
function usePendingMessages(
  requests: ChatRequests | undefined,
  chatScope: ChatScopeKey | undefined,
  workspacePath: string,
): void {
  const pending = useWorkspaceChat(chat => chat.pendingMessages)
  const clear = useWorkspaceChat(chat => chat.clearPendingMessage)
  useEffect(() => {
    if (!requests) return
    for (const message of pending) {
      const scope = message.scopeId ?? chatScope
      if (scope === undefined || (message.workspacePath ?? workspacePath) !== workspacePath) continue
      clear(message.id)
      void requests.take(message, scope)
    }
  }, [chatScope, clear, pending, requests, workspacePath])
}

const COLLAPSE_THRESHOLD = 200

function DockFrame({
  isWanted,
  project: { chats, requests },
  scope,
  workspacePath,
}: {
  isWanted: boolean
  project: ProjectChats
  scope: ChatScopeKey | undefined
  workspacePath: string
}) {
  const { isSqueezedOut, width } = useStoreValue(chatFrame)
  const closeChat = useWorkspaceChat(chat => chat.closeChat)
  const isShown = isWanted && !isSqueezedOut
  useEffect(() => {
    if (isShown) trackSurfaceUsed('chat_dock')
  }, [isShown])
  const slides = useSlides(scope)
  const drawn = useDrawnScope(isShown, scope)
  const kept = useKeptScopes(drawn)
  const [isResizing, setResizing] = useState(false)
  const drag = useRef({ hasReachedMinimum: false, startWidth: 0 })

  const collapse = useCallback(() => {
    setResizing(false)
    closeChat()
  }, [closeChat])
  const resize = (delta: number) => {
    const { max, min } = chatWidthBounds({
      sidebarWidth: readVisibleSidebarWidth(),
      viewportWidth: window.innerWidth,
    })
    const next = computeResizedPanelWidth({
      ...drag.current,
      collapseThreshold: COLLAPSE_THRESHOLD,
      delta,
      maxWidth: max,
      minWidth: min,
    })
    if (drag.current.startWidth + delta < min) drag.current.hasReachedMinimum = true
    changeChatFrame({ width: next || min })
    if (next === 0) collapse()
  }
  return (
    <aside
      aria-hidden={!isShown}
      aria-label="Chat"
      className={cn(
        'relative shrink-0 overflow-hidden bg-background',
        isShown && 'border-l',
        slides &&
          !isResizing &&
          'motion-safe:transition-[width] motion-safe:duration-200 motion-safe:ease-out',
      )}
      data-chat-expanded={isShown}
      data-keyboard-place="beside"
      data-panel-width={width}
      data-slot="workspace-chat-dock"
      inert={!isShown}
      style={{ width: isShown ? width : 0 }}
    >
      <div className="absolute inset-y-0 left-0 isolate [--chat-gutter:1rem]" style={{ width }}>
        {kept.map(scope => (
          <div
            key={scope}
            aria-hidden={scope !== drawn}
            className={cn(
              'absolute inset-0 flex flex-col',
              // Its layout stays, so that it costs nothing to show it again.
              scope !== drawn && '-z-1 [content-visibility:hidden]',
            )}
            data-keyboard-area
            inert={scope !== drawn}
          >
            <StoresPaused value={scope !== drawn}>
              <Suspense>
                <ChatPanel
                  canvasTasks={requests.canvasTasks}
                  chats={chats}
                  isShown={scope === drawn && isShown}
                  scope={scope}
                  workspacePath={workspacePath}
                  onCollapse={collapse}
                />
              </Suspense>
            </StoresPaused>
          </div>
        ))}
      </div>
      {isShown && (
        <PanelResizeHandle
          aria-label="调整工作区对话宽度"
          className="left-0"
          side="left"
          onResize={resize}
          onResizeEnd={() => {
            setResizing(false)
            changeChatFrame({ width: fitChatWidth(chatFrame.get().width) })
          }}
          onResizeStart={() => {
            const { min } = chatWidthBounds({ sidebarWidth: 0, viewportWidth: window.innerWidth })
            drag.current = { hasReachedMinimum: width <= min, startWidth: width }
            setResizing(true)
          }}
        />
      )}
    </aside>
  )
}

const SLIDE_MS = 200

/** While it slides away the panel shows what it was; after that there is none. */
function useDrawnScope(isShown: boolean, scope: ChatScopeKey | undefined): ChatScopeKey | undefined {
  const [drawn, setDrawn] = useState(scope)
  if (isShown && drawn !== scope) setDrawn(scope)
  useEffect(() => {
    if (isShown) return undefined
    const timer = setTimeout(() => setDrawn(undefined), SLIDE_MS)
    return () => clearTimeout(timer)
  }, [isShown])
  // Of a page that the user has left nothing is seen any more.
  return isShown || drawn === scope ? scope : undefined
}

const KEPT_PANELS = 4

/**
 * The panels that were looked at last stay as they are, and hear nothing meanwhile: drawing a long conversation anew
 * would hold up whoever turns back to its page. They keep their order, or they would lose their place.
 */
function useKeptScopes(drawn: ChatScopeKey | undefined): readonly ChatScopeKey[] {
  const [recent, setRecent] = useState<readonly ChatScopeKey[]>([])
  if (drawn !== undefined && drawn !== recent[0]) {
    setRecent([drawn, ...recent.filter(scope => scope !== drawn)].slice(0, KEPT_PANELS))
  }
  return recent.toSorted()
}

/** It slides when the user opens or closes it, and is simply there when he turns to another page. */
function useSlides(scope: ChatScopeKey | undefined): boolean {
  const last = useRef(scope)
  const isSamePage = last.current === scope
  useEffect(() => {
    const frame = requestAnimationFrame(() => {
      last.current = scope
    })
    return () => cancelAnimationFrame(frame)
  }, [scope])
  return isSamePage
}
