/*
 * Shows the actions for a picture or a video, as a row of buttons or, where the frame is narrow,
 * as one button with a menu. It holds no state: whether the menu is open, which side is chosen and
 * what each action does come from the parent. Both forms get the same props along with `hasChat`,
 * which is worked out once here. An action added to one form has to be added to the other by hand.
 */
import {
  AlignCenterIcon,
  AlignLeftIcon,
  AlignRightIcon,
  CaptionsIcon,
  DownloadIcon,
  EllipsisIcon,
  Maximize2Icon,
} from 'lucide-react'
import { sendWindowEvent } from '../../base/window-events.ts'
import { Button } from '../../controls/button.tsx'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from '../../controls/dropdown-menu.tsx'
import { ToggleGroup, ToggleGroupItem } from '../../controls/toggle-group.tsx'
import { useOptionalWorkspaceChat } from '../../workspace/workspace-chat.tsx'
import { useDocumentEditor } from '../use-document-editor.ts'

/**
 * Shared by both forms. `side` is what `onAlign` receives and what `alignment` is compared with.
 */
const ALIGNMENTS = [
  { Icon: AlignLeftIcon, side: 'left' },
  { Icon: AlignCenterIcon, side: 'center' },
  { Icon: AlignRightIcon, side: 'right' },
] as const

interface MediaToolbarProps {
  alignment: string
  /**
   * Chooses the menu over the row of buttons.
   */
  isCompact: boolean
  /**
   * Matters only to the compact form; the row of buttons has no menu.
   */
  isMenuOpen: boolean
  /**
   * Ends up as `data-pinned`, for the styles. `MediaFrame` sets it while the menu is open or the
   * caption is being edited, when the toolbar stays without the pointer.
   */
  isPinned: boolean
  /** "image" or "video". */
  kind: string
  onAlign: (side: string) => void
  /** Missing for what lies on the web. */
  onDownload: (() => void) | undefined
  onEditCaption: () => void
  onExpand: () => void
  onMenuOpenChange: (isOpen: boolean) => void
}

/** What can be done with a picture, at its upper edge while the pointer is there. */
export function MediaToolbar(props: MediaToolbarProps) {
  const { isCompact, isPinned, kind } = props
  // There may be no chat around this document, and then the answer is false. A chat needs both a
  // dock and a scope for the button to appear.
  const hasChat = useOptionalWorkspaceChat(chat => chat?.hasDock === true && chat.chatScope !== undefined)
  // A press on a button would move the focus, and with it the selection, out of the text;
  // `preventDefault` keeps both where they are. The click still follows. The menu's trigger is
  // left out and keeps the browser's usual answer to a press.
  const keepSelection = (event: React.MouseEvent) => {
    // The press often lands on the icon inside, so the button is looked for upwards. A press
    // between the buttons goes on to the editor.
    const button = event.target instanceof Element && event.target.closest('button')
    if (!button) return
    event.stopPropagation()
    if (button.getAttribute('aria-haspopup') !== 'menu') event.preventDefault()
  }
  return (
    <div
      aria-label={`${kind === 'image' ? 'Image' : 'Video'} toolbar`}
      className="document-image-hover-toolbar"
      contentEditable={false}
      data-pinned={isPinned || undefined}
      role="toolbar"
      onMouseDown={keepSelection}
    >
      {isCompact ? <CompactMenu {...props} hasChat={hasChat} /> : <FullTools {...props} hasChat={hasChat} />}
    </div>
  )
}

/**
 * Sent to the window, because the chat is not a parent of the toolbar. It carries nothing about
 * the picture.
 */
const askAgent = () => sendWindowEvent('corvana:open-chat')

interface ToolsProps extends MediaToolbarProps {
  hasChat: boolean
}

/**
 * Pressing the side that is already chosen makes a single toggle group report an empty value.
 * `side &&` drops that, so an alignment can be changed but not cleared.
 */
function FullTools({ alignment, hasChat, kind, onAlign, onDownload, onEditCaption, onExpand }: ToolsProps) {
  const tool = 'document-image-hover-toolbar__button'
  return (
    <>
      {hasChat && (
        <Button
          aria-label={`Ask AI about ${kind}`}
          className={`${tool} ${tool}--text`}
          size="sm"
          variant="ghost"
          onClick={askAgent}
        >
          Ask AI
        </Button>
      )}
      <Button
        aria-label={`Edit ${kind} caption`}
        className={tool}
        size="icon-sm"
        title="Caption"
        variant="ghost"
        onClick={onEditCaption}
      >
        <CaptionsIcon />
      </Button>
      <ToggleGroup
        aria-label={`${kind === 'image' ? 'Image' : 'Video'} alignment`}
        className="document-image-hover-toolbar__alignment"
        size="sm"
        type="single"
        value={alignment}
        onValueChange={side => side && onAlign(side)}
      >
        {ALIGNMENTS.map(({ Icon, side }) => (
          <ToggleGroupItem
            key={side}
            aria-label={`Align ${kind} ${side}`}
            title={`Align ${side}`}
            value={side}
          >
            <Icon />
          </ToggleGroupItem>
        ))}
      </ToggleGroup>
      <Button
        aria-label={`Expand ${kind}`}
        className={tool}
        size="icon-sm"
        title="Expand"
        variant="ghost"
        onClick={onExpand}
      >
        <Maximize2Icon />
      </Button>
      {onDownload && <MediaDownloadButton kind={kind} onClick={onDownload} />}
    </>
  )
}

/**
 * Exported because the row for a file without a preview offers the same button.
 */
export function MediaDownloadButton({ kind, onClick }: { kind: string; onClick: () => void }) {
  return (
    <Button
      aria-label={`Download ${kind}`}
      className="document-image-hover-toolbar__button"
      size="icon-sm"
      title="Download"
      variant="ghost"
      onClick={onClick}
    >
      <DownloadIcon />
    </Button>
  )
}

/**
 * The parent holds the open state because an open menu has to keep the toolbar drawn: the pointer
 * leaves the picture on its way to the items, and the menu would vanish with its trigger.
 */
function CompactMenu({ hasChat, isMenuOpen, kind, onMenuOpenChange, ...actions }: ToolsProps) {
  const editor = useDocumentEditor()
  const item = 'document-media-actions-menu-item'
  // The menu is drawn into the editor's own portal element and not at the end of the page. Its
  // items act on `onSelect`, which covers pointer and keyboard alike, and then the menu closes
  // itself.
  return (
    <DropdownMenu open={isMenuOpen} onOpenChange={onMenuOpenChange}>
      <DropdownMenuTrigger asChild>
        <Button
          aria-label={`More ${kind} actions`}
          className="document-image-hover-toolbar__more-button"
          size="icon-sm"
          title="More actions"
          variant="ghost"
        >
          <EllipsisIcon />
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent
        align="end"
        className="document-media-actions-menu"
        container={editor.portalElement}
        sideOffset={6}
      >
        {hasChat && (
          <DropdownMenuItem className={item} onSelect={askAgent}>
            Ask AI
          </DropdownMenuItem>
        )}
        <DropdownMenuItem className={item} onSelect={actions.onEditCaption}>
          <CaptionsIcon />
          Edit caption
        </DropdownMenuItem>
        <DropdownMenuSeparator />
        {ALIGNMENTS.map(({ Icon, side }) => (
          <DropdownMenuItem key={side} className={item} onSelect={() => actions.onAlign(side)}>
            <Icon />
            Align {side}
          </DropdownMenuItem>
        ))}
        <DropdownMenuSeparator />
        <DropdownMenuItem className={item} onSelect={actions.onExpand}>
          <Maximize2Icon />
          Expand
        </DropdownMenuItem>
        {actions.onDownload && (
          <DropdownMenuItem className={item} onSelect={actions.onDownload}>
            <DownloadIcon />
            Download
          </DropdownMenuItem>
        )}
      </DropdownMenuContent>
    </DropdownMenu>
  )
}
