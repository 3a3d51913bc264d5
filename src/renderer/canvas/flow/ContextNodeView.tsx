/*
 * Draws a context node: the box, a hint while nothing lies in it, the heading above and, when
 * selected, a toolbar. In editing the heading turns into an input, which writes each change
 * straight to the shape, so there is no draft to save or discard.
 */
import { useEffect, useRef } from 'react'
import { type Editor, HTMLContainer, useValue } from 'tldraw'
import { contextNodeContents } from '../content/context/context-node-contents.ts'
import { EmbeddedShapeToolbar, useEmbeddedShape } from '../content/index.ts'
import { ownInput } from './card/own-input.ts'
import { type ContextNodeShape, contextNodeName } from './flow-node.ts'
import './flow.css'

/**
 * The heading may be as wide as the box appears on the screen: at zoom 0.5 a box of 200 leaves it
 * 100 pixels.
 */
export function ContextNodeView({ editor, shape }: { editor: Editor; shape: ContextNodeShape }) {
  const { isEditing, isSelected, select, stopEditing } = useEmbeddedShape(editor, shape)
  const isEmpty = useValue('is empty', () => contextNodeContents(editor, shape).length === 0, [editor, shape])
  const { h, name = 'Context', w } = shape.props
  const title = contextNodeName(shape.props)
  const nameRef = useRef<HTMLInputElement>(null)
  useEffect(() => {
    // Runs after the input has been mounted, since the ref is empty before editing begins.
    if (isEditing) nameRef.current?.select()
  }, [isEditing])
  const write = (next: string) => {
    // Leaving the field writes once more what the last change wrote already; the comparison keeps
    // that from becoming another update.
    if (next !== name) editor.updateShape({ id: shape.id, props: { name: next }, type: 'context-node' })
  }
  return (
    <>
      <HTMLContainer style={{ height: h, width: w }}>
        <div
          aria-label="Context container"
          role="img"
          className="canvas-context-node"
          data-context-node="true"
        >
          {isEmpty && <p>Drag content here as Context</p>}
        </div>
      </HTMLContainer>
      <div
        className="canvas-context-node__heading light"
        style={{ maxWidth: `calc(var(--tl-zoom) * ${w}px)` }}
      >
        {isEditing ? (
          <input
            ref={nameRef}
            aria-label="Edit context name"
            defaultValue={name}
            onBlur={event => write(event.target.value)}
            onChange={event => write(event.target.value)}
            {...ownInput(editor)}
            onKeyDown={event => {
              // While a word is being composed, Enter confirms it in the input method and must not
              // end the editing.
              if (event.nativeEvent.isComposing) return
              // Escape ends it like Enter and keeps what was typed.
              if (event.key === 'Enter' || event.key === 'Escape') stopEditing()
            }}
          />
        ) : (
          <span>{title}</span>
        )}
      </div>
      {isSelected && (
        <EmbeddedShapeToolbar
          editor={editor}
          icon="context"
          label="Context toolbar"
          shape={shape}
          title={title}
          onActivate={select}
        />
      )}
    </>
  )
}
