/*
 * Shows what a sent message referred to: its metadata's context references, followed by the texts
 * selected for it, which are first given the same shape. A single one is drawn as a plain chip.
 * Several are gathered behind a button that opens the whole list in a popover.
 */
import { FolderIcon, LayersIcon, QuoteIcon } from 'lucide-react'
import type { ContextReference } from '../../../shared/conversation.ts'
import { Popover, PopoverContent, PopoverTrigger } from '../../controls/popover.tsx'
import { FileIcon } from '../../icons/FileIcon.tsx'
import { TaskGroupFolderIcon } from '../../icons/TabIcon.tsx'
import type { ChatMessage } from '../messages/types.ts'
import { userPromptOf } from '../messages/user-prompt.ts'

/**
 * Written into the ids by selectedTextsOf and read back by ReferencedContextIcon, which has no
 * other sign that a reference is a selected text.
 */
const SELECTION_ID = 'chat-text-reference:'
/** As the canvas names what lies on it. */
const SHAPE_ID = 'shape:'
/**
 * Bounds the text put into each row, which CSS then truncates to the width. The full selection
 * stays in detail and is shown as the tooltip.
 */
const MAX_LABEL_LENGTH = 500
const STACKED_ICONS = 3

/** What stood in the context of a sent message, and the texts that were selected for it. */
export function MessageContextReferences({ message }: { message: ChatMessage }) {
  const references = [...(message.metadata?.contextReferences ?? []), ...selectedTextsOf(message)]
  const [first] = references
  if (!first) return null
  if (references.length === 1) {
    return (
      <ul aria-label="Referenced context" className="flex max-w-full">
        <ReferencedContextChip reference={first} />
      </ul>
    )
  }
  // With 4 references the button shows the first three icons, the first label and "+3". The
  // popover lists all 4, the first one included.
  const more = references.length - 1
  return (
    <Popover>
      <PopoverTrigger
        aria-label={`${first.label}, ${more} more references`}
        className="focus-ring flex h-7 max-w-full items-center gap-1.5 rounded-lg px-2 text-muted-foreground text-xs hover:bg-accent data-[state=open]:bg-accent"
      >
        <span className="flex gap-0.5">
          {references.slice(0, STACKED_ICONS).map(reference => (
            <ReferencedContextIcon key={reference.id} reference={reference} />
          ))}
        </span>
        <span className="truncate">{first.label}</span>
        <span className="tabular-nums">+{more}</span>
      </PopoverTrigger>
      <PopoverContent align="end" aria-label="Referenced context" className="w-[26rem] p-1.5" side="top">
        <ul className="flex max-h-[min(65vh,24rem)] flex-col">
          {references.map(reference => (
            <ReferencedContextChip key={reference.id} reference={reference} />
          ))}
        </ul>
      </PopoverContent>
    </Popover>
  )
}

/**
 * The index makes the ids differ within one message even when the same text was selected twice.
 * They serve as React keys in the list.
 */
function selectedTextsOf(message: ChatMessage): ContextReference[] {
  return userPromptOf(message).selections.map((selection, index) => ({
    id: `${SELECTION_ID}${index}`,
    kind: 'resource',
    label: selection.replace(/\s+/g, ' ').trim().slice(0, MAX_LABEL_LENGTH),
    detail: selection,
  }))
}

function ReferencedContextChip({ reference }: { reference: ContextReference }) {
  return (
    <li
      className="flex h-7 min-w-0 shrink-0 items-center gap-1.5 px-2 text-muted-foreground text-xs"
      title={reference.detail || reference.label}
    >
      <ReferencedContextIcon reference={reference} />
      <span className="truncate">{reference.label}</span>
    </li>
  )
}

function ReferencedContextIcon({ reference }: { reference: ContextReference }) {
  const { detail, fileType, id, kind, label, tabKind } = reference
  const className = 'size-4 shrink-0'
  // The order decides. Selected texts have the kind 'resource', so their id has to be looked at
  // before they would end as a file. A shape whose kind is 'group' or 'folder' gets the icon of
  // that kind and not the layers.
  if (id.startsWith(SELECTION_ID)) return <QuoteIcon className={className} />
  if (kind === 'group') return <TaskGroupFolderIcon className="size-4" />
  if (kind === 'folder') return <FolderIcon className={className} />
  if (id.startsWith(SHAPE_ID)) return <LayersIcon className={className} />
  // A given tabKind wins. Without one, only 'browser' is passed on as a tab kind; for other kinds
  // FileIcon has just the file type and the name to go by.
  const ofKind = tabKind ?? (kind === 'browser' ? kind : undefined)
  return <FileIcon className={className} fileType={fileType} name={detail || label} tabKind={ofKind} />
}
