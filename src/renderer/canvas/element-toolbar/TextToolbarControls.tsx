/*
 * Renders the text part of a toolbar: three dropdowns that share one select component, and a size
 * field that can be typed into or filled from a menu. The current values come in as props and a
 * choice is not stored here. It goes out through the two callbacks, and the controls show it once
 * the parent renders again with new props. The one piece of local state is the draft in the size
 * field, which is tied to the value it was typed over and lapses when that value changes.
 */
import { ChevronDownIcon } from 'lucide-react'
import { type ReactNode, useRef, useState } from 'react'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuRadioGroup,
  DropdownMenuRadioItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from '../../controls/dropdown-menu.tsx'
import { FloatingToolbarButton } from '../controls.tsx'
import { parseNumericInput, roundToText } from '../style/numeric-input.ts'
import {
  FONT_SIZES,
  FONT_WEIGHT_OPTIONS,
  fontOptionLabel,
  LIST_ALIGN_REASON,
  type StyleOption,
  TEXT_ALIGN_OPTIONS,
} from '../style/style-options.ts'
import { loadSystemFonts } from '../style/system-fonts.ts'
import type { TextStyleChange, TextStyleShown } from '../style/text-style.ts'
import { useFontOptions } from '../style/use-font-options.ts'

export interface TextToolbarControlsProps extends TextStyleShown {
  onApplyFont: (font: string) => void
  /**
   * `change` names just the property that was picked, and `action` is a short name for it such as
   * 'font-size'. Sizes below 1 are raised to 1 before they get here.
   */
  onApplyTextProperty: (change: TextStyleChange, action: string) => void
}

/** Font, weight, size and alignment. */
export function TextToolbarControls({
  font,
  fontSize,
  fontWeight,
  hasList,
  onApplyFont,
  onApplyTextProperty,
  textAlign,
}: TextToolbarControlsProps) {
  // `loadSystemFonts` is called when the font menu opens, not on render, so showing the toolbar
  // alone does not ask for them.
  const fonts = useFontOptions()
  // A value that none of the options has is shown as it stands, so the button is not left empty.
  const labelOf = (options: readonly StyleOption[], value: string) =>
    options.find(option => option.value === value)?.label ?? value
  // With a list in the text, the alignment control shows 'Left' and 'start' whatever `textAlign`
  // says. The stored alignment is not touched by this.
  return (
    <>
      <TextToolbarSelect
        className="w-24"
        label="Font"
        menuClassName="max-h-80 w-50"
        options={fonts.own}
        moreOptions={fonts.system}
        shown={fontOptionLabel(font)}
        value={font}
        onChange={onApplyFont}
        onOpen={() => void loadSystemFonts()}
      />
      <TextToolbarSelect
        className="w-21"
        label="Font weight"
        options={FONT_WEIGHT_OPTIONS}
        shown={labelOf(FONT_WEIGHT_OPTIONS, fontWeight)}
        value={fontWeight}
        onChange={value => onApplyTextProperty({ fontWeight: value }, 'font-weight')}
      />
      <FontSizeField
        value={fontSize}
        onCommit={size => onApplyTextProperty({ fontSize: Math.max(1, size) }, 'font-size')}
      />
      <span className="canvas-toolbar-separator" />
      <TextToolbarSelect
        className="w-21"
        disabledReason={hasList ? LIST_ALIGN_REASON : undefined}
        label="Text alignment"
        options={TEXT_ALIGN_OPTIONS}
        shown={hasList ? 'Left' : labelOf(TEXT_ALIGN_OPTIONS, textAlign)}
        value={hasList ? 'start' : textAlign}
        onChange={value => onApplyTextProperty({ textAlign: value as 'start' }, 'text-align')}
      />
    </>
  )
}

/**
 * A controlled radio menu: `value` decides which item is checked, while `shown` is the text on the
 * button and may differ from the option's label. A `disabledReason` does not stop the menu from
 * opening. It disables the items in it and takes the place of the tooltip.
 */
function TextToolbarSelect({
  className,
  disabledReason,
  label,
  menuClassName,
  moreOptions = [],
  onChange,
  onOpen,
  options,
  shown,
  value,
}: {
  className: string
  /** Why there is nothing to choose but what is chosen. */
  disabledReason?: string
  label: string
  menuClassName?: string
  /** Stand below a line. */
  moreOptions?: readonly StyleOption[]
  onChange: (value: string) => void
  /**
   * Runs at every opening of the menu, not at its closing, so it has to bear being called again.
   */
  onOpen?: () => void
  options: readonly StyleOption[]
  shown: string
  value: string
}) {
  // Renders both lists, which sit in one radio group, so a choice in either goes to the same
  // `onChange`.
  const item = (option: StyleOption): ReactNode => {
    // The chosen option stays enabled. With `value` 'start' and a reason given, 'start' can be
    // picked and all others cannot.
    const isDisabled = disabledReason !== undefined && option.value !== value
    return (
      // What is disabled gets no pointer, and so could not tell why.
      <div key={option.value} title={isDisabled ? disabledReason : undefined}>
        <DropdownMenuRadioItem disabled={isDisabled} value={option.value}>
          <span className="truncate">{option.label}</span>
        </DropdownMenuRadioItem>
      </div>
    )
  }
  return (
    <DropdownMenu modal={false} onOpenChange={open => open && onOpen?.()}>
      <DropdownMenuTrigger asChild>
        <FloatingToolbarButton
          className={`justify-between gap-1 px-2 text-xs ${className}`}
          label={label}
          tooltip={disabledReason ?? shown}
        >
          <span className="truncate">{shown}</span>
          <ChevronDownIcon aria-hidden className="size-3" />
        </FloatingToolbarButton>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="start" className={menuClassName} sideOffset={8}>
        <DropdownMenuRadioGroup value={value} onValueChange={onChange}>
          {options.map(item)}
          {moreOptions.length > 0 && <DropdownMenuSeparator />}
          {moreOptions.map(item)}
        </DropdownMenuRadioGroup>
      </DropdownMenuContent>
    </DropdownMenu>
  )
}

/**
 * Enter, leaving the field and a pick from the menu all end in `commit`. Typing changes the draft
 * alone, so half-typed numbers do not reach the shape.
 */
function FontSizeField({ onCommit, value }: { onCommit: (size: number) => void; value: number }) {
  const shown = roundToText(value)
  // `of` is the shown value that the draft was typed over. Typing 20 over 16 gives { of: '16',
  // text: '20' }. Once the size is 20, `of` no longer equals `shown` and the draft is ignored,
  // without an effect to reset it. The same happens when the size changes from elsewhere during
  // typing.
  const [typed, setTyped] = useState({ of: shown, text: shown })
  const field = useRef<HTMLInputElement>(null)
  const type = (text: string) => setTyped({ of: shown, text })
  const commit = (text: string) => {
    // The draft goes back to the present value first, so text that cannot be read leaves the old
    // size in the field.
    type(shown)
    // Unchanged text is not committed. Otherwise merely leaving the field would write a size, and
    // would replace an exact one by its rounded text.
    const size = text === shown ? null : parseNumericInput(text, 1)
    if (size !== null) onCommit(size)
  }
  return (
    <div className="flex items-center">
      <input
        ref={field}
        aria-label="Font size"
        autoComplete="off"
        className="canvas-font-size"
        inputMode="decimal"
        value={typed.of === shown ? typed.text : shown}
        onBlur={event => commit(event.currentTarget.value)}
        onChange={event => type(event.target.value)}
        onKeyDown={event => {
          // The element is set directly too: `commit` reads it on blur, and the state reaches it
          // only with the next render. A blur before then would commit the text that was to be
          // dropped.
          if (event.key === 'Escape') {
            event.currentTarget.value = shown
            type(shown)
          }
          if (event.key !== 'Enter') return
          // Keeps Enter from what the browser does with it by default, such as submitting a form.
          event.preventDefault()
          commit(event.currentTarget.value)
        }}
      />
      <DropdownMenu modal={false}>
        <DropdownMenuTrigger asChild>
          <FloatingToolbarButton className="w-5" label="Choose font size">
            <ChevronDownIcon aria-hidden className="size-3" />
          </FloatingToolbarButton>
        </DropdownMenuTrigger>
        <DropdownMenuContent align="end" className="max-h-80 min-w-20" sideOffset={8}>
          <DropdownMenuRadioGroup value={shown} onValueChange={commit}>
            {FONT_SIZES.map(size => (
              <DropdownMenuRadioItem key={size} value={String(size)}>
                {size}
              </DropdownMenuRadioItem>
            ))}
          </DropdownMenuRadioGroup>
        </DropdownMenuContent>
      </DropdownMenu>
    </div>
  )
}
