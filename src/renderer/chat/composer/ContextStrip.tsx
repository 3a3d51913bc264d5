/*
 * Shows what goes along with a draft as chips: context items, selected texts and files. Items and
 * selections are first turned into the common ContextChip shape, then split between one line and a
 * popover; files go straight to AttachmentChip. Nothing is stored here. Each chip carries its own
 * remove function, which leads to the draft for selections and files and to onRemoveItem for
 * context items.
 */
import { LayersIcon, QuoteIcon } from 'lucide-react'
import type { ReactNode } from 'react'
import { type ContextItem, contextItemDisplayLabel } from '../../../shared/chat-context/index.ts'
import { Button } from '../../controls/button.tsx'
import { cn } from '../../controls/cn.ts'
import { Popover, PopoverContent, PopoverTrigger } from '../../controls/popover.tsx'
import { AttachmentChip } from './AttachmentChip.tsx'
import { Chip } from './Chip.tsx'
import { ContextItemIcon } from './ContextItemIcon.tsx'
import type { ComposerDraft, DraftContent, SelectedText } from './composer-draft.ts'

interface ContextChip {
  id: string
  icon: ReactNode
  /** It stays here: the agent gets at it in another way. */
  isLeftOut?: boolean
  label: string
  /** All of it, where the label is only its beginning. */
  title?: string
  /**
   * Bound to its source when the chip is made, so the views needn't know whether they remove an
   * item, a selection or a whole group.
   */
  onRemove: () => void
}

/**
 * With five chips, two stay on the line and the button reads '+3'.
 */
const INLINE_CHIPS = 2
const REVEAL_STEP_MS = 16
/**
 * Caps the delay: the fourth chip in the popover waits 3 * 16 = 48 ms, the ninth and later ones 8
 * * 16 = 128 ms.
 */
const REVEALED_ONE_BY_ONE = 8

export interface ContextStripProps {
  content: DraftContent
  draft: ComposerDraft
  items: readonly ContextItem[]
  /** The agent that reads the open file through its page instead. */
  leftOutBy: string | undefined
  onRemoveItem: (id: string) => void
}

/** What goes along with the message, above its text. */
export function ContextStrip({ content, draft, items, leftOutBy, onRemoveItem }: ContextStripProps) {
  const { files, selections } = content
  // Context items come before selections, so selections are the first to move into the popover.
  const chips = [
    ...contextChips(items, leftOutBy, onRemoveItem),
    ...selections.map(selection => selectionChip(selection, () => draft.removeSelection(selection.id))),
  ]
  // With nothing to show, not even the padding is drawn. Files count here, though not towards
  // INLINE_CHIPS.
  if (chips.length + files.length === 0) return null
  return (
    <div className="flex min-w-0 flex-wrap items-center gap-1 px-2 pt-2">
      {chips.length > 0 && (
        // On one line: what is selected beside the chat comes and goes, and the box stays as high as it is.
        <div className="flex min-w-0 max-w-full gap-1">
          {chips.slice(0, INLINE_CHIPS).map(chip => (
            <RemovableChip key={chip.id} chip={chip} className="shrink" />
          ))}
          {chips.length > INLINE_CHIPS && <MoreChips chips={chips.slice(INLINE_CHIPS)} />}
        </div>
      )}
      {files.map(({ id, name, stored }) => (
        <AttachmentChip key={id} file={stored} name={name} onRemove={() => draft.removeFile(id)} />
      ))}
    </div>
  )
}

function RemovableChip({ chip, className }: { chip: ContextChip; className?: string }) {
  const { icon, isLeftOut, label, onRemove, title } = chip
  return (
    <Chip
      className={cn(className, isLeftOut && 'border-dashed text-muted-foreground [&_img]:opacity-60')}
      icon={icon}
      label={label}
      remove={{ label: 'Remove context', onRemove }}
      title={title}
    />
  )
}

/**
 * Gets only the chips that didn't fit on the line, so their number is the one on the button. They
 * can be removed from the popover just as well.
 */
function MoreChips({ chips }: { chips: readonly ContextChip[] }) {
  return (
    <Popover>
      <PopoverTrigger asChild>
        <Button
          aria-label={`${chips.length} more context items`}
          className="px-2 font-normal text-muted-foreground text-xs"
          variant="outline"
        >
          +{chips.length}
        </Button>
      </PopoverTrigger>
      <PopoverContent
        align="start"
        aria-label="More context items"
        className="flex w-auto flex-col items-start gap-1 p-2"
        side="top"
      >
        {chips.map((chip, index) => (
          <div
            key={chip.id}
            className="animate-fade-in"
            style={{ animationDelay: `${Math.min(index, REVEALED_ONE_BY_ONE) * REVEAL_STEP_MS}ms` }}
          >
            <RemovableChip chip={chip} />
          </div>
        ))}
      </PopoverContent>
    </Popover>
  )
}

/** What is selected in the Task in view. A lasso over a canvas selects dozens of things at once. */
const CONTENT_KINDS: ContextItem['kind'][] = ['canvas', 'document-selection', 'multi-table-selection']

/**
 * Folds several selected things into one chip. A file and three canvas items give the file's chip
 * and '3 elements selected'; a file and one canvas item give two ordinary chips.
 */
function contextChips(
  items: readonly ContextItem[],
  leftOutBy: string | undefined,
  onRemove: (id: string) => void,
): ContextChip[] {
  const chipOf = (item: ContextItem): ContextChip => {
    // Needs all three: an agent that leaves the file out, an item of kind 'file', and the mark of
    // being current. Other files keep the ordinary look. The flag makes the chip dashed and its
    // tooltip tell the reason.
    const isLeftOut = leftOutBy !== undefined && item.kind === 'file' && item.isCurrentContext === true
    return {
      icon: <ContextItemIcon item={item} />,
      id: item.id,
      isLeftOut,
      label: contextItemDisplayLabel(item),
      title: isLeftOut
        ? `${leftOutBy} runs without file context; it reads the document through its tools instead.`
        : (item.referenceText ?? contextItemDisplayLabel(item)),
      onRemove: () => onRemove(item.id),
    }
  }
  const selected = items.filter(({ kind }) => CONTENT_KINDS.includes(kind))
  // Items of the CONTENT_KINDS move behind the rest, whether or not they are folded.
  const chips = items.filter(item => !selected.includes(item)).map(chipOf)
  if (selected.length <= 1) return [...chips, ...selected.map(chipOf)]
  // Its fixed id can serve as a key because there is at most one summary among the chips.
  const summary: ContextChip = {
    icon: <LayersIcon />,
    id: 'selected-elements',
    label: `${selected.length} elements selected`,
    onRemove() {
      // One click removes the whole group, item by item. The loop runs over the filtered copy, not
      // over items itself.
      for (const { id } of selected) onRemove(id)
    },
  }
  return [...chips, summary]
}

function selectionChip({ id, text }: SelectedText, onRemove: () => void): ContextChip {
  // Line breaks and runs of blanks become single spaces, so that the label fits on one line: 'a'
  // and 'b' on two lines turn into 'a b'. The tooltip keeps the text as it was selected.
  return { icon: <QuoteIcon />, id, label: text.replace(/\s+/g, ' ').trim(), onRemove, title: text }
}
