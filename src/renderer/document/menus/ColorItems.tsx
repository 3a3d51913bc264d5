import { CheckIcon, PaletteIcon } from 'lucide-react'
import type { ReactNode } from 'react'
import {
  DropdownMenuGroup,
  DropdownMenuItem,
  DropdownMenuLabel,
  DropdownMenuSeparator,
  DropdownMenuSub,
  DropdownMenuSubContent,
  DropdownMenuSubTrigger,
} from '../../controls/dropdown-menu.tsx'
import { useDocumentEditor } from '../use-document-editor.ts'
import { DOCUMENT_COLOR_NAMES, type RecentColor } from './colors.ts'

export function ColorIcon({
  backgroundColor = 'default',
  textColor = 'default',
}: {
  backgroundColor?: string
  textColor?: string
}) {
  return (
    <span
      aria-hidden
      className="bn-color-icon document-color-icon"
      data-background-color={backgroundColor}
      data-text-color={textColor}
    >
      A
    </span>
  )
}

export const colorIconProps = ({ color, kind }: RecentColor) =>
  kind === 'text' ? { textColor: color } : { backgroundColor: color }

interface ColorItemsProps {
  /** Undefined where what is selected has several. */
  current: Record<RecentColor['kind'], string | undefined>
  /** Leaves the menu open. */
  isKeptOpen?: boolean
  onChoose: (color: RecentColor) => void
}

/** All colours for text and ground, as the items of a menu. */
export function ColorItems({ current, isKeptOpen = false, onChoose }: ColorItemsProps) {
  const { background_title, colors, text_title } = useDocumentEditor().dictionary.color_picker
  return (['text', 'background'] as const).map((kind, index) => (
    <DropdownMenuGroup key={kind} aria-label={kind === 'text' ? text_title : background_title}>
      {index > 0 && <DropdownMenuSeparator />}
      <DropdownMenuLabel>{kind === 'text' ? text_title : background_title}</DropdownMenuLabel>
      {DOCUMENT_COLOR_NAMES.map(color => (
        <DropdownMenuItem
          key={color}
          data-test={`${kind}-color-${color}`}
          onSelect={event => {
            if (isKeptOpen) event.preventDefault()
            onChoose({ color, kind })
          }}
        >
          <ColorIcon {...colorIconProps({ color, kind })} />
          {colors[color]}
          {current[kind] === color && <CheckIcon aria-label="Chosen" className="ml-auto" />}
        </DropdownMenuItem>
      ))}
    </DropdownMenuGroup>
  ))
}

/** The same as one item of a menu, which opens them. What it is given stands above them. */
export function ColorMenu({ children, ...colors }: ColorItemsProps & { children?: ReactNode }) {
  return (
    <DropdownMenuSub>
      <DropdownMenuSubTrigger>
        <PaletteIcon />
        Color
      </DropdownMenuSubTrigger>
      <DropdownMenuSubContent className="max-h-80">
        {children}
        <ColorItems {...colors} />
      </DropdownMenuSubContent>
    </DropdownMenuSub>
  )
}
