import { useRouterState } from '@tanstack/react-router'
import { type FormEvent, useEffect, useId, useRef, useState } from 'react'
import { formAnswerIssue, type UserInputAnswer } from '../../../shared/agent-tools/elicitation-form.ts'
import { writesOn } from '../../base/early-keys.ts'
import { awaitChange, typeBehind } from '../../base/keyboard.ts'
import { useTypingPause } from '../../base/typing-pause.ts'
import { Button } from '../../controls/button.tsx'
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '../../controls/dialog.tsx'
import { FieldError, FieldGroup, FieldSet } from '../../controls/field.tsx'
import { Spinner } from '../../controls/spinner.tsx'
import type { ChatController, UserInputCard } from '../messages/types.ts'
import { isSoughtOut, noteShownQuestion } from '../run/question-notice.ts'
import { defaultEntries, formAnswer } from './form-answer.ts'
import { QuestionField } from './QuestionField.tsx'

/** Nobody sees a question sooner, and the press that comes then was meant for what lay there before. */
const NOTICED_AFTER_MS = 500

const FIELD = 'fieldset :is(input, button)'

export interface PendingQuestionProps {
  card: UserInputCard
  controller: ChatController
  /** The chat is the Task in front. */
  active: boolean
}

/** Asks the user for an agent. What was filled in stays while another Task is in front. */
export function PendingQuestion({ active, card, controller }: PendingQuestionProps) {
  const { form, message, requestId, serverName } = card
  const { conversationId } = controller.snapshot.get()
  const [entries, setEntries] = useState(() => defaultEntries(form))
  const [problem, setProblem] = useState<string>()
  const [couldNotSend, setCouldNotSend] = useState(false)
  const [isSending, setSending] = useState(false)
  const content = useRef<HTMLDivElement>(null)
  const id = useId()
  // Only over its own chat: elsewhere it would take keys that are meant for another Task, or for the settings.
  const isCovered = useRouterState({ select: ({ location }) => location.pathname !== '/canvas' })
  const isShown = active && !isCovered
  useEffect(() => (isShown ? noteShownQuestion(conversationId) : undefined), [conversationId, isShown])
  const isSought = isShown && isSoughtOut(requestId)
  const hasPaused = useTypingPause(isShown)
  const isOpen = isSought || hasPaused
  const [isNoticed, setNoticed] = useState(false)
  useEffect(() => {
    if (!isOpen) return undefined
    const timer = setTimeout(() => setNoticed(true), NOTICED_AFTER_MS)
    return () => {
      clearTimeout(timer)
      setNoticed(false)
    }
  }, [isOpen])

  const answer = async (given: UserInputAnswer) => {
    if (isSending) return
    setProblem(undefined)
    setSending(true)
    const refusal = await awaitChange(controller.answerUserInput(requestId, given))
    setSending(false)
    setProblem(refusal)
    setCouldNotSend(refusal !== undefined)
  }
  const allow = (event: FormEvent) => {
    event.preventDefault()
    const given = formAnswer(form, entries)
    const issue = formAnswerIssue(form, given)
    if (issue) setProblem(issue)
    else void answer({ action: 'accept', content: given })
  }

  const fields = Object.entries(form.properties)
  return (
    // Who presses Escape while it comes means what he had before him.
    <Dialog open={isOpen} onOpenChange={isOpen => !isOpen && isNoticed && void answer({ action: 'cancel' })}>
      <DialogContent
        ref={content}
        className="gap-3"
        onKeyDown={({ currentTarget, nativeEvent, target }) => {
          // Who hasn't turned to a field yet goes on with his message, and has the rest of it when he has answered.
          if (target !== currentTarget || !writesOn(nativeEvent)) return
          nativeEvent.preventDefault()
          typeBehind(currentTarget, nativeEvent)
        }}
        // A click beside it is no answer.
        onInteractOutside={event => event.preventDefault()}
        onOpenAutoFocus={event => {
          event.preventDefault()
          // What is typed as a question comes by itself is no answer for a field or a button.
          const field = isSought && content.current?.querySelector<HTMLElement>(FIELD)
          const start = field || content.current
          start?.focus()
          // A notice that is left gives the keyboard back to what had it before, also when it led here.
          if (document.activeElement !== start) start?.focus()
        }}
      >
        <DialogHeader>
          <DialogTitle>{serverName} confirmation</DialogTitle>
          <DialogDescription className="whitespace-pre-line break-words">{message}</DialogDescription>
        </DialogHeader>
        {/* The browser's own check would hide what is said here about a field. */}
        <form noValidate className="flex flex-col gap-4" onSubmit={allow}>
          {(form.title || form.description) && (
            <div className="break-words">
              {form.title && <p className="font-medium">{form.title}</p>}
              {form.description && (
                <p className="whitespace-pre-line text-muted-foreground">{form.description}</p>
              )}
            </div>
          )}
          {fields.length > 0 && (
            <FieldSet disabled={isSending}>
              <FieldGroup>
                {fields.map(([name, field], index) => (
                  <QuestionField
                    key={name}
                    entry={entries[name]}
                    field={field}
                    id={`${id}-${index}`}
                    isRequired={form.required?.includes(name) ?? false}
                    name={name}
                    onChange={entry =>
                      setEntries(({ [name]: _, ...rest }) =>
                        entry === undefined ? rest : { ...rest, [name]: entry },
                      )
                    }
                  />
                ))}
              </FieldGroup>
            </FieldSet>
          )}
          <FieldError>{problem}</FieldError>
          <DialogFooter className={isNoticed ? undefined : 'pointer-events-none'}>
            {couldNotSend && (
              <Button className="mr-auto" variant="ghost" onClick={() => void controller.stop()}>
                Stop task
              </Button>
            )}
            <Button disabled={isSending} variant="outline" onClick={() => void answer({ action: 'decline' })}>
              Decline
            </Button>
            <Button disabled={isSending} type="submit">
              {isSending && <Spinner aria-label="Submitting" />}
              Allow
            </Button>
          </DialogFooter>
        </form>
      </DialogContent>
    </Dialog>
  )
}
