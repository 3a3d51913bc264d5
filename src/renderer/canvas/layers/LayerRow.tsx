import { ChevronRightIcon, EyeIcon, EyeOffIcon, LockIcon, LockOpenIcon } from 'lucide-react'
import { type CSSProperties, type PointerEvent, useRef, useState } from 'react'
import { type TLShape, type TLShapeId, useEditor, useValue } from 'tldraw'
import { Button } from '../../controls/button.tsx'
import { LayerThumbnail } from './LayerThumbnail.tsx'
import {
  centerOnLayer,
  renameLayer,
  selectLayer,
  toggleLayerLock,
  toggleLayerVisibility,
} from './layer-edits.ts'
import { layerLockState, layerName, layerTypeLabel } from './layer-name.ts'
import type { LayerRowPlace } from './layer-rows.ts'

export interface LayerRowProps extends LayerRowPlace {
  dropMark: 'after' | 'before' | 'inside' | undefined
  isDragged: boolean
  /** Tab leads to this row and its buttons, the arrow keys to all others. */
  isTabStop: boolean
  onPress: (id: TLShapeId, event: PointerEvent) => void
  onToggle: (id: TLShapeId) => void
  style: CSSProperties
  /** The click that ends a drag is none. */
  wasDragged: () => boolean
}

export function LayerRow({ id, ...props }: LayerRowProps) {
  const editor = useEditor()
  const shape = useValue('layer', () => editor.getShape(id), [editor, id])
  return shape ? <Row {...props} id={id} shape={shape} /> : null
}

function Row({
  depth,
  dropMark,
  hasChildren,
  id,
  isDragged,
  isExpanded,
  isTabStop,
  onPress,
  onToggle,
  parentIsSelected,
  shape,
  style,
  wasDragged,
}: LayerRowProps & { shape: TLShape }) {
  const editor = useEditor()
  const isSelected = useValue('selected', () => editor.getSelectedShapeIds().includes(id), [editor, id])
  const isHidden = useValue('hidden', () => editor.isShapeHidden(id), [editor, id])
  const lockState = useValue('lock', () => layerLockState(editor, id), [editor, id])
  const [isRenaming, setIsRenaming] = useState(false)
  const tabIndex = isTabStop ? 0 : -1
  const text = editor.getShapeUtil(shape).getText(shape)
  const name = layerName(shape, text)
  return (
    <div
      role="treeitem"
      aria-expanded={hasChildren ? isExpanded : undefined}
      aria-label={name}
      aria-level={depth + 1}
      aria-selected={isSelected}
      className="canvas-layers__row"
      data-child-of-selected={parentIsSelected || undefined}
      data-dragging={isDragged || undefined}
      data-drop={dropMark}
      data-hidden={isHidden || undefined}
      data-layer-id={id}
      data-locked={lockState === 'unlocked' ? undefined : lockState}
      style={{ ...style, paddingLeft: 7 + depth * 14 }}
      tabIndex={tabIndex}
      onKeyDown={event => {
        if (event.key === 'F2') setIsRenaming(true)
      }}
    >
      {hasChildren ? (
        <Button
          aria-label={`${isExpanded ? '折叠' : '展开'} ${name}`}
          size="icon-xs"
          tabIndex={-1}
          title={isExpanded ? '折叠' : '展开'}
          variant="ghost"
          onClick={() => onToggle(id)}
        >
          <ChevronRightIcon aria-hidden className={isExpanded ? 'rotate-90' : undefined} />
        </Button>
      ) : (
        <span className="w-5 shrink-0" />
      )}
      <button
        type="button"
        className="canvas-layers__main"
        tabIndex={-1}
        title={`${name} - ${layerTypeLabel(shape)}`}
        onClick={({ ctrlKey, metaKey, shiftKey }) => {
          if (wasDragged()) return
          selectLayer(editor, id, ctrlKey || metaKey || shiftKey)
          centerOnLayer(editor, id)
          if (hasChildren) onToggle(id)
        }}
        onDoubleClick={() => setIsRenaming(true)}
        onPointerDown={event => onPress(id, event)}
      >
        <LayerThumbnail shape={shape} text={text} />
        {!isRenaming && <span className="truncate">{name}</span>}
      </button>
      {isRenaming && (
        <NameField
          name={name}
          onClose={typed => {
            setIsRenaming(false)
            if (typed !== undefined && typed !== name) renameLayer(editor, shape, typed)
          }}
        />
      )}
      {lockState === 'unlocked' && (
        <Button
          aria-label={`${isHidden ? 'Show' : 'Hide'} ${name}`}
          className="canvas-layers__control"
          size="icon-xs"
          tabIndex={tabIndex}
          title={isHidden ? 'Show' : 'Hide'}
          variant="ghost"
          onClick={() => toggleLayerVisibility(editor, shape)}
        >
          {isHidden ? <EyeOffIcon aria-hidden /> : <EyeIcon aria-hidden />}
        </Button>
      )}
      {lockState === 'inherited' ? (
        <span
          role="img"
          aria-label={`${name} is locked by its parent`}
          className="mx-2 size-1 shrink-0 rounded-full bg-muted-foreground"
          title="Locked by parent"
        />
      ) : (
        <Button
          aria-label={`${lockState === 'locked' ? 'Unlock' : 'Lock'} ${name}`}
          aria-pressed={lockState === 'locked'}
          className="canvas-layers__control"
          size="icon-xs"
          tabIndex={tabIndex}
          title={lockState === 'locked' ? 'Unlock' : 'Lock'}
          variant="ghost"
          onClick={() => toggleLayerLock(editor, shape)}
        >
          {lockState === 'locked' ? <LockIcon aria-hidden /> : <LockOpenIcon aria-hidden />}
        </Button>
      )}
    </div>
  )
}

/** Escape closes it without a name. */
function NameField({ name, onClose }: { name: string; onClose: (typed: string | undefined) => void }) {
  const editor = useEditor()
  const isClosed = useRef(false)
  // A field that goes away loses the focus, too.
  const close = (typed?: string) => {
    if (isClosed.current) return
    isClosed.current = true
    onClose(typed)
  }
  return (
    <input
      // biome-ignore lint/a11y/noAutofocus: it was opened to be typed in
      autoFocus
      aria-label={`Rename ${name}`}
      className="canvas-layers__name"
      defaultValue={name}
      onBlur={event => close(event.target.value)}
      onFocus={event => event.target.select()}
      onKeyDown={event => {
        event.stopPropagation()
        if (event.key !== 'Enter' && event.key !== 'Escape') return
        if (event.key === 'Escape') close()
        // Leaving the field takes its name over.
        event.currentTarget.closest<HTMLElement>('[data-layer-id]')?.focus()
      }}
      onKeyDownCapture={event => editor.markEventAsHandled(event)}
    />
  )
}
