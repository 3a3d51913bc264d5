/*
 * Shows the picked context of a card as removable chips, and a popover for adding files, tabs and
 * layers to it. All state lies in the PickedContext that both components are given; here are only
 * the controls that call its toggle, addFiles and setOpen. The lists of tabs and layers are built
 * by the functions of context-sources, and a click hands the item to toggle, which decides between
 * adding and removing.
 */
import { CheckIcon, FilePlusIcon, LayersIcon, type LucideIcon, PlusIcon, XIcon } from 'lucide-react'
import { useRef } from 'react'
import { type Editor, useValue } from 'tldraw'
import { Button } from '../../../controls/button.tsx'
import { Popover, PopoverContent, PopoverTrigger } from '../../../controls/popover.tsx'
import { Spinner } from '../../../controls/spinner.tsx'
import { TASK_KIND_LOOKS } from '../../../icons/task-kinds.ts'
import { useWorkspace } from '../../../workspace/workspace-store.ts'
import { type ContextSource, flowNodeContextLayerItems, flowNodeContextTabItems } from './context-sources.ts'
import type { PickedContext } from './picked-context.ts'

/**
 * Removal goes through toggle as well: a chip's item is in the list, so toggling takes it out.
 * With nothing picked there is no empty list element.
 */
export function PickedContextChips({ picked }: { picked: PickedContext }) {
  if (picked.items.length === 0) return null
  return (
    <ul className="canvas-flow-card__chips">
      {picked.items.map(item => (
        <li
          key={item.id}
          className="flex h-6 min-w-0 max-w-full items-center gap-1 rounded-md bg-muted pl-2 text-xs"
        >
          <span className="truncate" title={item.label}>
            {item.label}
          </span>
          <Button
            aria-label={`Remove context ${item.label}`}
            size="icon-xs"
            variant="ghost"
            onClick={() => void picked.toggle(item)}
          >
            <XIcon />
          </Button>
        </li>
      ))}
    </ul>
  )
}

interface ContextPickerProps {
  disabled: boolean
  editor: Editor
  picked: PickedContext
}

/**
 * While disabled, the popover is kept shut without touching picked.isOpen, so it shows again once
 * enabled if that is still true. The file input lies outside the popover's content, because
 * addFiles closes the popover and the input has to stay mounted regardless.
 */
export function ContextPicker({ disabled, editor, picked }: ContextPickerProps) {
  const chooser = useRef<HTMLInputElement>(null)
  return (
    <Popover open={picked.isOpen && !disabled} onOpenChange={open => picked.setOpen(open)}>
      <PopoverTrigger asChild>
        <Button
          aria-label="Add context"
          className="rounded-full"
          disabled={disabled}
          size="icon"
          title="Add context"
          variant="outline"
        >
          {picked.readingId === undefined ? <PlusIcon /> : <Spinner />}
        </Button>
      </PopoverTrigger>
      <PopoverContent
        align="start"
        aria-label="Add context"
        className="flex max-h-80 w-64 flex-col gap-2 p-2"
        side="top"
      >
        <h3 className="px-2 font-medium">Add context</h3>
        <button type="button" className="canvas-flow-context-item" onClick={() => chooser.current?.click()}>
          <FilePlusIcon />
          <span className="min-w-0 flex-1">
            Add file
            <span className="block truncate text-muted-foreground text-xs">
              Choose a file from your computer
            </span>
          </span>
        </button>
        <Sources editor={editor} picked={picked} />
      </PopoverContent>
      <input
        ref={chooser}
        aria-label="Choose context file"
        hidden
        multiple
        type="file"
        onChange={({ target }) => {
          // The files are copied into an array first: resetting the value below empties the
          // input's list, and addFiles goes on reading after that.
          void picked.addFiles([...(target.files ?? [])])
          // Without the reset, choosing the same file again would fire no change event, for
          // example after its chip was removed.
          target.value = ''
        }}
      />
    </Popover>
  )
}

/** Read while the list is open. */
function Sources({ editor, picked }: Pick<ContextPickerProps, 'editor' | 'picked'>) {
  const tabs = useWorkspace(workspace => workspace?.tabs) ?? []
  // Follows the editor, so shapes that are added, renamed or moved show up in an open list.
  const layers = useValue('context layers', () => flowNodeContextLayerItems(editor), [editor])
  return (
    <>
      <Section
        iconOf={({ item }) => TASK_KIND_LOOKS[item.tabKind!].icon}
        picked={picked}
        sources={flowNodeContextTabItems(tabs)}
        title="Tabs"
      />
      <Section iconOf={() => LayersIcon} picked={picked} sources={layers} title="Layers" />
    </>
  )
}

/**
 * One titled list of sources. While anything is being read, all its buttons are disabled, so no
 * second read starts from here. The spinner shows only at the entry whose id is readingId; for a
 * file that is the file's name, so the lists are merely disabled. An empty list says so in place
 * of buttons.
 */
function Section({
  iconOf,
  picked,
  sources,
  title,
}: {
  /**
   * Given the whole source, since tabs differ in their icon by kind while layers share one.
   */
  iconOf: (source: ContextSource) => LucideIcon
  picked: PickedContext
  sources: readonly ContextSource[]
  title: string
}) {
  return (
    <section aria-label={title}>
      <h4 className="px-2 pb-1 text-muted-foreground text-xs">{title}</h4>
      {sources.length === 0 && <p className="px-2 text-muted-foreground text-xs">No content yet</p>}
      {sources.map(source => {
        const { detail, item } = source
        const Icon = iconOf(source)
        // Compared by id and not by object: the sources are built anew, and a picked tab is a copy
        // whose text has its content added.
        const isPicked = picked.items.some(({ id }) => id === item.id)
        return (
          <button
            key={item.id}
            type="button"
            aria-pressed={isPicked}
            className="canvas-flow-context-item"
            disabled={picked.readingId !== undefined}
            onClick={() => void picked.toggle(item)}
          >
            <Icon />
            <span className="min-w-0 flex-1 truncate">{item.label}</span>
            <span className="text-muted-foreground text-xs">{detail}</span>
            {picked.readingId === item.id ? <Spinner /> : isPicked && <CheckIcon />}
          </button>
        )
      })}
    </section>
  )
}
