/*
 * Joins the text field, its context and skills, the pickers and the send button into one form. The
 * draft store holds the content: typing, pasting, picking and recalling write to it, and the
 * component renders what comes back. Enter and the form's submit event both go through submit,
 * which hands over to useSend or, for the login command, to readiness. Keys pass through
 * handleKey, where the suggestions come first. The pickers and menus give the focus back to the
 * text field, so that writing can go on.
 */
import { WandSparklesIcon } from 'lucide-react'
import {
  type ClipboardEvent,
  type FormEvent,
  type KeyboardEvent,
  type RefObject,
  useEffect,
  useLayoutEffect,
  useRef,
} from 'react'
import {
  AGENT_DRIVER_CAPABILITIES,
  AGENT_DRIVERS,
  needsProgram,
  PROGRAM_AGENT_IDS,
  productNames,
} from '../../../shared/agent-drivers.ts'
import type { AgentRuntimeReadiness } from '../../agents/agent-readiness.ts'
import { useStoreValue } from '../../base/value-store.ts'
import { cn } from '../../controls/cn.ts'
import { Popover, PopoverAnchor } from '../../controls/popover.tsx'
import { copiedPictures, readCopiedPictures } from '../../surface/copied-pictures.ts'
import { skillLabel } from '../messages/skills.ts'
import type { ChatController } from '../messages/types.ts'
import { AddFilesMenu } from './AddFilesMenu.tsx'
import { AgentModelPicker } from './AgentModelPicker.tsx'
import { attachFiles, pastedFiles } from './attach-files.ts'
import { ChatActionsMenu } from './ChatActionsMenu.tsx'
import { Chip } from './Chip.tsx'
import { ContextStrip } from './ContextStrip.tsx'
import { useComposerContext } from './composer-context.tsx'
import { type ComposerDraft, isEmptyDraft } from './composer-draft.ts'
import { isAttachShortcut, recallsPrompt, removesLast, sentPrompts } from './composer-keys.ts'
import { ReasoningEffortPicker } from './ReasoningEffortPicker.tsx'
import { SendButton } from './SendButton.tsx'
import { SuggestionMenu, suggestionId } from './SuggestionMenu.tsx'
import type { ChatControls } from './use-chat-controls.ts'
import { useSend } from './use-send.ts'
import { useSkills } from './use-skills.ts'
import { useSuggestions } from './use-suggestions.tsx'

export interface ComposerBoxProps {
  chat: ChatControls
  controller: ChatController
  draft: ComposerDraft
  field: RefObject<HTMLTextAreaElement | null>
  /** The selected agent is on this machine. */
  isInstalled: boolean
  /**
   * Its result helps decide whether sending is allowed; a login or a fresh check is started
   * through it, too.
   */
  readiness: AgentRuntimeReadiness
}

/**
 * Compared with the whole trimmed text: '/login' with blanks around it starts a login, '/login
 * now' is an ordinary message.
 */
const LOGIN_COMMAND = '/login'

/** The text that is being written, what goes along with it, and where it goes. */
export function ComposerBox(props: ComposerBoxProps) {
  const { chat, controller, draft, field, isInstalled, readiness } = props
  const content = useStoreValue(draft.content)
  const context = useComposerContext()
  const box = useRef<HTMLFormElement>(null)
  const chooser = useRef<HTMLInputElement>(null)
  // A field that is drawn with a text in it begins before the text.
  useLayoutEffect(() => field.current?.setSelectionRange(-1, -1), [field])
  const isReady = readiness.result.state === 'ready'
  const driverId = chat.effectiveDriverId
  const agent = AGENT_DRIVERS[driverId]
  // True when the page offers tools and the agent doesn't take all context files. In this
  // component it only marks the strip, and not while a turn is streaming.
  const leavesOutFile = context.hasPageTools && agent.contextFiles !== 'all'
  const prefix = AGENT_DRIVER_CAPABILITIES[driverId].skillInvocationPrefix
  const skills = useSkills(driverId, isReady)
  const { loaded } = chat
  useEffect(() => {
    // Until then it isn't known whose conversation it is.
    if (loaded) draft.keepSkillsOf(driverId)
  }, [draft, driverId, loaded])

  const isStreaming = chat.status === 'streaming'
  const isLogin = content.text.trim() === LOGIN_COMMAND
  const isEmpty = isEmptyDraft(content)
  // Whoever is quick needn't wait for the answer: the controller does.
  const mayBeReady = isReady || readiness.result.state === 'checking'
  // A streaming turn is enough by itself, as the next message is queued. Otherwise the agent must
  // be installed, and ready or still being checked. The send button accepts the login command
  // besides, which has to work while the agent isn't ready.
  const canSend = isStreaming || (isInstalled && mayBeReady)
  const focusField = () => field.current?.focus()

  const { isPreparing, send } = useSend({ canSend, context, controller, draft, prefix, skills })
  // With files, selections or skills in the draft the login command does nothing, and the draft
  // stays as it is.
  const submit = () => {
    if (!isLogin) return send()
    // What goes along has no place in a command: it is meant for a message.
    if (content.files.length + content.selections.length + content.skills.length > 0) return
    draft.setText('')
    void readiness.login()
  }

  const pickSkill = (name: string) => {
    draft.pickSkill(name, driverId)
    focusField()
  }
  const suggestions = useSuggestions({
    context,
    // A mention becomes a context item instead of words in the message.
    onMention: itemId => {
      context.addMention(itemId)
      draft.setText('')
    },
    onPickSkill: pickSkill,
    skills: prefix ? skills : undefined,
    text: draft.isRecalling ? '' : content.text,
  })
  const { menu } = suggestions
  // True while the text is a single word that begins with a slash: '/rev' matches, '/rev now' and
  // 'see /rev' don't. An agent without a prefix has no skills to ask for.
  const asksForSkill = prefix !== undefined && /^\/\S*$/.test(content.text)
  const { load } = skills
  // Depends on the flag and not on the text, so going from '/r' to '/re' doesn't load again as
  // long as load stays the same function.
  useEffect(() => {
    if (asksForSkill) load()
  }, [asksForSkill, load])

  const attach = (files: readonly File[]) => {
    attachFiles(draft, files)
    focusField()
  }
  // Files win over pictures: copied pictures are read only if no file came along. With the word
  // 'Hello' and one picture, the default paste inserts the word and the picture is attached as
  // well. The clipboard has to be read and the event cancelled before the asynchronous part, since
  // both work only during the event.
  const paste = (event: ClipboardEvent) => {
    const { clipboardData: data } = event
    const files = pastedFiles(data)
    const pictures = copiedPictures(data)
    // Words that came along go into the text, as always.
    if (files.length > 0 || (pictures.length > 0 && !data.getData('text/plain').trim()))
      event.preventDefault()
    if (files.length > 0) attach(files)
    else if (pictures.length > 0) void readCopiedPictures(pictures).then(found => attachFiles(draft, found))
  }
  const handleKey = (event: KeyboardEvent<HTMLTextAreaElement>) => {
    // While an input method composes a word, its keys are its own.
    if (event.nativeEvent.isComposing) return
    // The order of the branches decides who gets a key. The suggestions come first, so an open
    // menu can take Enter before it would send. Shift+Enter is kept out of the sending branch,
    // which leaves it free for a new line.
    if (suggestions.takeKey(event)) event.preventDefault()
    else if (event.key === 'Enter' && !event.shiftKey) {
      event.preventDefault()
      submit()
    } else if (event.key === 'Backspace' && removesLast(draft)) event.preventDefault()
    else if (isAttachShortcut(event)) {
      event.preventDefault()
      // The ref is shared with AddFilesMenu, so the shortcut and the menu use the same file input.
      chooser.current?.click()
    } else if (content.skills.length === 0 && recallsPrompt(event, draft)) {
      // Only a walk that reports success cancels the key; otherwise the arrow still moves the
      // caret. While the draft has skills, nothing is recalled.
      const walk = event.key === 'ArrowUp' ? 'showEarlier' : 'showLater'
      if (draft[walk](sentPrompts(controller))) event.preventDefault()
    }
  }

  // Also the accessible name of the field, which therefore changes with the state of the chat.
  const placeholder = placeholderOf(chat, isInstalled)
  return (
    <Popover open={menu !== undefined} onOpenChange={open => !open && suggestions.dismiss()}>
      <PopoverAnchor asChild>
        <form
          ref={box}
          className={cn(
            'rounded-xl border border-input bg-background shadow-raised transition-colors duration-100',
            'focus-within:border-ring',
          )}
          onSubmit={(event: FormEvent) => {
            // Without this the browser would submit the form itself and load a page. Enter in the
            // field doesn't come this way: handleKey cancels it and calls submit.
            event.preventDefault()
            submit()
            focusField()
          }}
        >
          <ContextStrip
            content={content}
            draft={draft}
            items={context.items}
            leftOutBy={leavesOutFile && !isStreaming ? agent.name : undefined}
            onRemoveItem={context.removeItem}
          />
          <div className="mt-2.5 flex flex-wrap items-start gap-x-2 gap-y-1 px-3">
            {content.skills.map(({ id, name }) => (
              <Chip
                key={id}
                className="-my-0.5"
                icon={<WandSparklesIcon />}
                label={skillLabel(name)}
                remove={{ label: `Remove ${skillLabel(name)}`, onRemove: () => draft.removeSkill(id) }}
              />
            ))}
            <textarea
              ref={field}
              aria-activedescendant={menu && suggestionId(menu.id, menu.activeIndex)}
              aria-autocomplete="list"
              aria-controls={menu?.id}
              aria-label={placeholder}
              className="field-sizing-content block max-h-[min(40vh,20rem)] min-h-8 min-w-40 flex-1 resize-none bg-transparent text-base outline-none"
              placeholder={placeholder}
              value={content.text}
              onChange={event => {
                draft.setText(event.target.value)
                // Announced only when the agent is ready; before that, typing changes just the
                // draft.
                if (isReady) controller.expectMessage()
              }}
              onKeyDown={handleKey}
              onPaste={paste}
            />
          </div>
          {/* biome-ignore lint/a11y/noStaticElementInteractions: what misses the buttons is meant for the text above */}
          <div
            className="flex min-w-0 cursor-text items-center gap-1 p-1.5"
            onMouseDown={event => {
              // Presses on the buttons bubble up to here and are left alone. The spacer ignores
              // the pointer, so a press on it counts as one on the bar.
              if (event.target !== event.currentTarget) return
              // The default of a mouse press would take the focus out of the field again, right
              // after focusField.
              event.preventDefault()
              focusField()
            }}
          >
            <AddFilesMenu chooser={chooser} disabled={!chat.loaded} onChosen={attach} />
            <ChatActionsMenu
              skills={prefix ? skills : undefined}
              onChosen={focusField}
              onPickSkill={pickSkill}
            />
            <div className="pointer-events-none flex-1" />
            <ReasoningEffortPicker chat={chat} controller={controller} onChosen={focusField} />
            <AgentModelPicker
              chat={chat}
              controller={controller}
              onChosen={focusField}
              onSetUp={() => void (needsProgram(driverId) ? readiness.refresh(true) : readiness.login())}
            />
            <SendButton
              disabled={isEmpty || !(canSend || isLogin)}
              isEmpty={isEmpty}
              isPreparing={isPreparing}
              isStreaming={isStreaming}
              onStop={() => {
                focusField()
                void controller.stop()
              }}
            />
          </div>
        </form>
      </PopoverAnchor>
      {menu && <SuggestionMenu {...menu} box={box} />}
    </Popover>
  )
}

/**
 * A missing agent comes before everything else, even a streaming turn. The text about the queue
 * also needs a loaded chat; otherwise the chat brings its own placeholder.
 */
function placeholderOf(chat: ChatControls, isInstalled: boolean): string {
  if (!isInstalled) return `Install ${productNames(PROGRAM_AGENT_IDS, ' or ')} to chat with the Agent`
  if (chat.loaded && chat.status === 'streaming') return 'Queue the next message, sent after this turn'
  return chat.placeholder
}
