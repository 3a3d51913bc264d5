import {
  type Announcements,
  closestCenter,
  DndContext,
  type DragEndEvent,
  KeyboardSensor,
  type Modifier,
  PointerSensor,
  useSensor,
  useSensors,
} from '@dnd-kit/core'
import {
  SortableContext,
  sortableKeyboardCoordinates,
  useSortable,
  verticalListSortingStrategy,
} from '@dnd-kit/sortable'
import { ArrowUpIcon, CornerDownLeftIcon, GripVerticalIcon, PencilIcon, Trash2Icon } from 'lucide-react'
import { type ReactNode, useLayoutEffect, useRef } from 'react'
import { Button } from '../../controls/button.tsx'
import { cn } from '../../controls/cn.ts'
import { useFocusInList } from '../../controls/use-focus-in-list.ts'
import { splitChatTextReferences } from '../messages/chat-text-references.ts'
import type { ChatController, QueuedChatMessage, QueuedChatMessageView } from '../messages/types.ts'
import { AttachmentChip } from './AttachmentChip.tsx'

export interface QueuedMessageStackProps {
  controller: ChatController
  messages: readonly QueuedChatMessageView[]
  /** Takes a message back into the message box; false leaves it in the queue. */
  onRecall: (message: QueuedChatMessage) => boolean
}

const onlyVertically: Modifier = ({ transform }) => ({ ...transform, x: 0 })
const DRAG_DISTANCE_PX = 6

/** What waits for the end of the turn, the next one first. */
export function QueuedMessageStack({ controller, messages, onRecall }: QueuedMessageStackProps) {
  const sensors = useSensors(
    useSensor(PointerSensor, { activationConstraint: { distance: DRAG_DISTANCE_PX } }),
    useSensor(KeyboardSensor, { coordinateGetter: sortableKeyboardCoordinates }),
  )
  const focusInList = useFocusInList<HTMLOListElement>()
  const box = focusInList.ref
  const lastId = messages.at(-1)?.id
  const known = useRef<ReadonlySet<string>>(new Set())
  useLayoutEffect(() => {
    const isNew = known.current.size > 0 && lastId !== undefined && !known.current.has(lastId)
    known.current = new Set(messages.map(({ id }) => id))
    if (isNew) box.current?.scrollTo({ top: box.current.scrollHeight })
  }, [box, lastId, messages])
  if (messages.length === 0) return null

  const finishDrag = ({ active, over }: DragEndEvent) => {
    if (over && over.id !== active.id) controller.reorderQueued(String(active.id), String(over.id))
  }
  return (
    <DndContext
      accessibility={{ announcements: announcementsFor(messages) }}
      collisionDetection={closestCenter}
      modifiers={[onlyVertically]}
      sensors={sensors}
      onDragEnd={finishDrag}
    >
      <SortableContext items={messages.map(({ id }) => id)} strategy={verticalListSortingStrategy}>
        <ol
          {...focusInList}
          aria-label="Queued messages"
          className="mx-3 max-h-40 overflow-y-auto rounded-t-lg border border-b-0 bg-[color-mix(in_oklab,var(--muted)_60%,var(--background))] p-1"
          data-queued-message-stack=""
        >
          {messages.map(message => (
            <QueuedMessageRow
              key={message.id}
              controller={controller}
              message={message}
              onRecall={onRecall}
            />
          ))}
        </ol>
      </SortableContext>
    </DndContext>
  )
}

function shownText({ files, text }: QueuedChatMessage): string {
  const names = files.map(({ filename }) => filename).join(', ')
  return splitChatTextReferences(text).text || (text ? 'Selected chat text' : names)
}

const SHOWN_FILES = 2

function announcementsFor(messages: readonly QueuedChatMessage[]): Announcements {
  const place = (id: string | number) => messages.findIndex(message => message.id === id) + 1
  return {
    onDragStart: ({ active }) => `Picked up message ${place(active.id)} of ${messages.length}.`,
    onDragOver: ({ over }) => (over ? `Moved to place ${place(over.id)} of ${messages.length}.` : undefined),
    onDragEnd: ({ over }) => (over ? `Dropped at place ${place(over.id)} of ${messages.length}.` : undefined),
    onDragCancel: () => 'The message stays where it was.',
  }
}

function QueuedMessageRow({
  controller,
  message,
  onRecall,
}: Omit<QueuedMessageStackProps, 'messages'> & { message: QueuedChatMessageView }) {
  const { attributes, isDragging, listeners, setActivatorNodeRef, setNodeRef, transform, transition } =
    useSortable({ id: message.id })
  const text = shownText(message)
  return (
    <li
      ref={setNodeRef}
      className={cn(
        'flex h-8 items-center gap-1 rounded-md pr-1',
        isDragging && 'relative z-10 bg-background shadow-floating',
      )}
      data-dragging={isDragging || undefined}
      data-queued-message-row=""
      style={{ transform: transform ? `translateY(${transform.y}px)` : undefined, transition }}
    >
      <Button
        ref={setActivatorNodeRef}
        {...attributes}
        {...listeners}
        aria-label={`Reorder queued message: ${text}`}
        className="w-5 cursor-grab touch-none text-muted-foreground active:cursor-grabbing"
        size="icon-sm"
        variant="ghost"
      >
        <GripVerticalIcon />
      </Button>
      {message.files.slice(0, SHOWN_FILES).map((file, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the files of a queued message never change
        <AttachmentChip key={index} file={file} name={file.filename} />
      ))}
      {message.files.length > SHOWN_FILES && (
        <span className="text-muted-foreground text-xs">+{message.files.length - SHOWN_FILES}</span>
      )}
      <span className="min-w-0 flex-1 truncate" title={text}>
        {message.text && text}
      </span>
      {message.steerable && (
        <SendingButton
          label="Steer now"
          title="Send into the running turn"
          onClick={() => void controller.steerQueued(message.id)}
        >
          <CornerDownLeftIcon />
          Steer
        </SendingButton>
      )}
      {message.isHeld && (
        <SendingButton
          label="Send now"
          title="Send now"
          onClick={() => void controller.sendQueued(message.id)}
        >
          <ArrowUpIcon />
          Send
        </SendingButton>
      )}
      <Button
        aria-label="Recall queued message for editing"
        className="text-muted-foreground"
        size="icon-sm"
        title="Recall and edit"
        variant="ghost"
        onClick={() => controller.recallQueued(message.id, onRecall)}
      >
        <PencilIcon />
      </Button>
      <Button
        aria-label="Delete queued message"
        className="text-muted-foreground"
        size="icon-sm"
        title="Delete"
        variant="ghost"
        onClick={() => controller.removeQueued(message.id)}
      >
        <Trash2Icon />
      </Button>
    </li>
  )
}

interface SendingButtonProps {
  children: ReactNode
  label: string
  title: string
  onClick: () => void
}

function SendingButton({ children, label, title, onClick }: SendingButtonProps) {
  return (
    <Button aria-label={label} size="sm" title={title} variant="ghost" onClick={onClick}>
      {children}
    </Button>
  )
}
