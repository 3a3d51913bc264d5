import { type SubmitEvent, useEffect, useState } from 'react'
import type { DriverStatus } from '../../shared/agent-drivers.ts'
import { ipc } from '../base/ipc.ts'
import { BrandLogo } from '../controls/brand-logo.tsx'
import { Button } from '../controls/button.tsx'
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '../controls/dialog.tsx'
import { Field, FieldDescription, FieldError, FieldLabel } from '../controls/field.tsx'
import { Input } from '../controls/input.tsx'
import { toast } from '../controls/toast.tsx'
import { recheckAgent } from './agent-readiness-controller.ts'

export interface ClaudeCredentialDialogProps {
  open: boolean
  onOpenChange(open: boolean): void
  /** Missing while the statuses load. */
  status: DriverStatus | undefined
  /** The key was saved; the status is the new one. */
  onConfigured(status: DriverStatus): void
  onRemoved(status: DriverStatus): void
}

const KEY_FIELD = 'claude-agent-api-key'

/** Shows what the Claude agent runs on. Saves, replaces and removes the user's own API key. */
export function ClaudeCredentialDialog(props: ClaudeCredentialDialogProps) {
  const { onConfigured, onOpenChange, onRemoved, open, status } = props
  const configurationError = status?.configurationError
  const [key, setKey] = useState('')
  const [error, setError] = useState<string>()
  const [pending, setPending] = useState<'save' | 'remove'>()

  // The typed key never survives a close, and what failed before is no news for the next time.
  useEffect(() => {
    setKey('')
    setError(open ? configurationError : undefined)
  }, [open, configurationError])

  const perform = async (
    action: 'save' | 'remove',
    call: () => Promise<DriverStatus>,
    done: (status: DriverStatus) => void,
  ) => {
    setPending(action)
    setError(undefined)
    try {
      const changed = await call()
      recheckAgent('claude-code')
      setKey('')
      done(changed)
      onOpenChange(false)
      toast.success(action === 'save' ? 'Claude Agent is configured' : 'Claude Agent API key removed')
    } catch (failure) {
      setError(failure instanceof Error && failure.message ? failure.message : String(failure))
    } finally {
      setPending(undefined)
    }
  }
  const credential = key.trim()
  const save = (event: SubmitEvent<HTMLFormElement>) => {
    event.preventDefault()
    if (!credential || pending) return
    void perform(
      'save',
      () => ipc.client.agent.setDriverCredential({ credential, driverId: 'claude-code' }),
      onConfigured,
    )
  }
  const remove = () =>
    perform('remove', () => ipc.client.agent.clearDriverCredential({ driverId: 'claude-code' }), onRemoved)

  const hasSavedKey = status?.hasStoredCredential === true
  const removeButton = (label: string) =>
    (hasSavedKey || configurationError) && (
      <Button variant="outline" disabled={pending !== undefined} onClick={remove}>
        {pending === 'remove' ? 'Removing…' : label}
      </Button>
    )
  const removal = removeButton(hasSavedKey ? 'Remove saved fallback key' : 'Remove saved key')
  const errorLine = error && (
    <p role="alert" className="text-destructive text-xs">
      {error}
    </p>
  )

  const body = () => {
    if (status?.credentialSource === 'local-cli') {
      return (
        <>
          <p>
            Corvana detected Claude Code on this device and will let that runtime use its own login. If it is
            not signed in, run <code>claude</code> in a terminal, complete login, then try again.
          </p>
          {hasSavedKey && (
            <p>
              A saved Anthropic API key remains stored securely as a fallback. It is not used while local
              Claude Code is available.
            </p>
          )}
          {errorLine}
          {removal && <DialogFooter>{removal}</DialogFooter>}
        </>
      )
    }
    if (status?.credentialSource === 'environment') {
      return (
        <>
          <p>
            Claude Agent is configured by <code>ANTHROPIC_API_KEY</code> in the environment of Corvana’s main
            process. Change or remove the variable outside Corvana.
          </p>
          {errorLine}
          {removal && <DialogFooter>{removal}</DialogFooter>}
        </>
      )
    }
    return (
      <form className="flex flex-col gap-4" onSubmit={save}>
        <Field data-invalid={error !== undefined}>
          <FieldLabel htmlFor={KEY_FIELD}>Anthropic API key</FieldLabel>
          <Input
            id={KEY_FIELD}
            name="anthropic-api-key"
            type="password"
            autoComplete="off"
            spellCheck={false}
            aria-invalid={error !== undefined}
            aria-describedby={`${KEY_FIELD}-help`}
            placeholder={hasSavedKey ? 'Enter a new key to replace the saved key' : 'sk-ant-…'}
            value={key}
            onChange={event => setKey(event.target.value)}
          />
          <FieldDescription id={`${KEY_FIELD}-help`}>
            {hasSavedKey
              ? 'A key is already stored securely. Saving replaces it.'
              : 'The key is used only by the Claude Agent runtime in the main process.'}
          </FieldDescription>
          <FieldError>{error}</FieldError>
        </Field>
        <DialogFooter>
          {removeButton('Remove key')}
          <Button type="submit" disabled={pending !== undefined || !credential}>
            {pending === 'save' ? 'Saving…' : 'Save and use Claude'}
          </Button>
        </DialogFooter>
      </form>
    )
  }

  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent
        onOpenAutoFocus={event => {
          // Without a field the first button would have the focus, and Enter would remove the key.
          const dialog = event.currentTarget as HTMLElement
          if (dialog.querySelector('input')) return
          event.preventDefault()
          dialog.focus()
        }}
      >
        <BrandLogo aria-hidden className="h-6 self-start" />
        <DialogHeader>
          <DialogTitle>Configure Claude Agent</DialogTitle>
          <DialogDescription>
            Use your detected local Claude Code installation, or configure an Anthropic Console API key.
            Corvana encrypts saved keys with the operating system credential service and never returns them to
            the renderer.
          </DialogDescription>
        </DialogHeader>
        {body()}
      </DialogContent>
    </Dialog>
  )
}
