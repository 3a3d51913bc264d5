/*
 * Shows the controls of one frame: its aspect ratio, a button for its properties and the lock. A
 * locked frame gets the unlock button alone, so nothing else in this row can change it. A chosen
 * ratio goes from the select's text value through the presets to a number, and the frame then gets
 * a new height while its width stays. No state is kept here: lock, size and open panel all come in
 * as props.
 */
import { LockIcon, LockOpenIcon } from 'lucide-react'
import { type TLFrameShape, useEditor } from 'tldraw'
import { Select, SelectContent, SelectItem, SelectTrigger } from '../../controls/select.tsx'
import { FloatingToolbarButton } from '../controls.tsx'
import {
  aspectRatioValue,
  CUSTOM_ASPECT_RATIO,
  FRAME_ASPECT_RATIOS,
  heightFromAspectRatio,
} from '../style/style-options.ts'
import { markStyleStep } from '../style/style-step.ts'
import { PanelButton } from './ShapeStyleToolbar.tsx'
import { toggleShapeLock } from './shape-writers.ts'

export function FrameToolbarControls({
  frame,
  isPropertiesOpen,
  menuSide,
  onPropertiesOpenChange,
}: {
  frame: TLFrameShape
  isPropertiesOpen?: boolean
  menuSide: 'bottom' | 'top'
  onPropertiesOpenChange?: (open: boolean) => void
}) {
  const editor = useEditor()
  const { id } = frame
  const toggleLock = (action: 'lock' | 'unlock') =>
    toggleShapeLock(editor, id, `canvas-frame-toolbar:${action}`)
  if (frame.isLocked) {
    return (
      <FloatingToolbarButton
        active
        label="Unlock Frame"
        tooltip="Unlock to move and edit the Frame"
        onClick={() => toggleLock('unlock')}
      >
        <LockOpenIcon aria-hidden strokeWidth={1.5} />
      </FloatingToolbarButton>
    )
  }
  return (
    <>
      <FrameRatioSelect
        menuSide={menuSide}
        size={frame.props}
        onChange={ratio => {
          // The frame is read again when the choice is made, because the prop holds what the last
          // render saw. A frame that is gone by now is left alone.
          const now = editor.getShape(id)
          if (now?.type !== 'frame') return
          markStyleStep(editor, 'canvas-frame-toolbar:ratio')
          // The height follows from the current width, so `w` isn't among the written props.
          editor.updateShape({ id, props: { h: heightFromAspectRatio(now.props.w, ratio) }, type: 'frame' })
        }}
      />
      <PanelButton
        isOpen={isPropertiesOpen}
        label="More Frame properties"
        onOpenChange={onPropertiesOpenChange}
      />
      <FloatingToolbarButton
        label="Lock Frame"
        tooltip="Lock Frame and its content"
        onClick={() => {
          toggleLock('lock')
          // A locked frame has no properties button, so the panel would stay open with nothing in
          // this row to close it.
          onPropertiesOpenChange?.(false)
        }}
      >
        <LockIcon aria-hidden strokeWidth={1.5} />
      </FloatingToolbarButton>
    </>
  )
}

export function FrameRatioSelect({
  className = 'w-24 border-transparent bg-transparent text-xs',
  disabled,
  menuSide = 'bottom',
  onChange,
  size: { h, w },
}: {
  className?: string
  disabled?: boolean
  menuSide?: 'bottom' | 'top'
  onChange: (ratio: number) => void
  size: { h: number; w: number }
}) {
  // Worked out anew from the size at each render, so a resize by hand shows up here without any
  // syncing.
  const value = aspectRatioValue(w, h)
  return (
    <Select
      disabled={disabled}
      value={value}
      onValueChange={next => {
        // The select deals in text, the caller in numbers. A value that belongs to no preset
        // changes nothing.
        const preset = FRAME_ASPECT_RATIOS.find(({ value }) => value === next)
        if (preset) onChange(preset.ratio)
      }}
    >
      <SelectTrigger aria-label="Frame aspect ratio" className={className} title="Frame aspect ratio">
        <span>{value === CUSTOM_ASPECT_RATIO ? 'Custom' : value}</span>
      </SelectTrigger>
      <SelectContent side={menuSide}>
        <SelectItem disabled value={CUSTOM_ASPECT_RATIO}>
          Custom
        </SelectItem>
        {FRAME_ASPECT_RATIOS.map(preset => (
          <SelectItem key={preset.value} value={preset.value}>
            {preset.label} ({preset.value})
          </SelectItem>
        ))}
      </SelectContent>
    </Select>
  )
}
