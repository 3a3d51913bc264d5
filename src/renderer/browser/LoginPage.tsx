import { type FormEvent, useEffect, useRef } from 'react'
import type { BrowserLoginQuestion } from '../../shared/browser-records.ts'
import { Button } from '../controls/button.tsx'
import { Input } from '../controls/input.tsx'
import { Label } from '../controls/label.tsx'

export interface LoginPageProps {
  question: BrowserLoginQuestion
  onAnswer: (login: { username: string; password: string } | null) => void
}

/** Stands in place of a page whose site wants a name and a password first. */
export function LoginPage({ onAnswer, question }: LoginPageProps) {
  const { host, isRepeated, isSecure } = question
  const name = useRef<HTMLInputElement>(null)
  useEffect(() => name.current?.focus(), [])
  const submit = (event: FormEvent<HTMLFormElement>) => {
    event.preventDefault()
    const fields = new FormData(event.currentTarget)
    onAnswer({ password: String(fields.get('password')), username: String(fields.get('username')) })
  }
  return (
    <div className="flex size-full flex-col items-center justify-center overflow-auto p-8">
      <form
        aria-label={`Sign in to ${host}`}
        className="flex w-full max-w-xs flex-col gap-3"
        onSubmit={submit}
      >
        <h2 className="break-all font-semibold text-base">Sign in to {host}</h2>
        <p className="-mt-2 text-muted-foreground">
          {isSecure
            ? 'The connection is secure.'
            : "The connection isn't secure: others may be able to read what you enter."}
        </p>
        {isRepeated && (
          <p className="text-destructive" role="alert">
            The site didn't accept that name and password.
          </p>
        )}
        <Label className="w-full flex-col items-stretch gap-1">
          Name
          <Input ref={name} autoCapitalize="off" autoComplete="off" name="username" spellCheck={false} />
        </Label>
        <Label className="w-full flex-col items-stretch gap-1">
          Password
          <Input autoComplete="off" name="password" type="password" />
        </Label>
        <div className="mt-1 flex gap-2">
          <Button type="submit">Sign in</Button>
          <Button type="button" variant="outline" onClick={() => onAnswer(null)}>
            Cancel
          </Button>
        </div>
      </form>
    </div>
  )
}
