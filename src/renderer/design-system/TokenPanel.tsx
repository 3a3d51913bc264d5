import { memo, useState } from 'react'
import { hexToOklch, oklchToHex } from '../../shared/design-system/oklch.ts'
import { useStoreValue } from '../base/value-store.ts'
import { ColorPopover } from '../controls/color-picker.tsx'
import { Input } from '../controls/input.tsx'
import type { DesignSystemSession } from './design-system-session.ts'

/** All tokens of a design system, to be changed live. It keeps the application's own colours, whatever these become. */
export function TokenPanel({ session }: { session: DesignSystemSession }) {
  const names = useStoreValue(session.tokens, tokens => Object.keys(tokens).join(' '))
  return (
    <aside
      aria-label="Design tokens"
      className="flex w-64 shrink-0 flex-col gap-3 overflow-y-auto border-l bg-background p-3"
    >
      <header>
        <h2 className="font-semibold">Design tokens</h2>
        <p className="text-muted-foreground">Edit the component CSS variables and preview them live.</p>
      </header>
      <ul className="flex flex-col gap-2">
        {names
          .split(' ')
          .filter(Boolean)
          .map(name => (
            <TokenRow key={name} name={name} session={session} />
          ))}
      </ul>
    </aside>
  )
}

const TokenRow = memo(function TokenRow({ name, session }: { name: string; session: DesignSystemSession }) {
  const value = useStoreValue(session.tokens, tokens => tokens[name] ?? '')
  const isColor = name !== 'radius'
  return (
    <li className="flex items-center gap-2.5">
      {isColor && (
        <ColorPopover
          color={fullHex(value)}
          onChange={color => session.setToken(name, hexToOklch(color) ?? color)}
        >
          <button
            type="button"
            aria-label={`Pick ${name}`}
            className="focus-ring size-8 shrink-0 rounded-md border"
            style={{ backgroundColor: value }}
            title={`Pick ${name}`}
          />
        </ColorPopover>
      )}
      <div className="flex min-w-0 flex-1 flex-col">
        <span className="truncate font-medium text-xs">{name}</span>
        <TokenField isColor={isColor} name={name} value={value} onChange={session.setToken} />
      </div>
    </li>
  )
})

/** For the picker, which knows colours of the form `#rrggbb` alone. */
function fullHex(value: string): string {
  return oklchToHex(hexToOklch(value) ?? value) ?? '#000000'
}

interface TokenFieldProps {
  isColor: boolean
  name: string
  value: string
  onChange: (name: string, value: string) => void
}

/** Takes what is typed as soon as it is a value, and goes back to the last one when it is left with something else. */
function TokenField({ isColor, name, onChange, value }: TokenFieldProps) {
  const [draft, setDraft] = useState<string>()
  const isValid = draft === undefined || readToken(draft, isColor) !== undefined
  return (
    <Input
      aria-invalid={!isValid}
      aria-label={name}
      className="-mx-1 h-5 border-transparent bg-transparent px-1 font-mono text-muted-foreground text-xs focus-visible:text-foreground"
      spellCheck={false}
      value={draft ?? value}
      onBlur={() => setDraft(undefined)}
      onChange={event => {
        setDraft(event.target.value)
        const token = readToken(event.target.value, isColor)
        if (token !== undefined) onChange(name, token)
      }}
      onKeyDown={event => event.key === 'Enter' && setDraft(undefined)}
    />
  )
}

function readToken(text: string, isColor: boolean): string | undefined {
  const trimmed = text.trim()
  if (!isColor) return trimmed || undefined
  return hexToOklch(trimmed) ?? (oklchToHex(trimmed) && trimmed)
}
