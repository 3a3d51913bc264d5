import { type KeyboardEvent, useEffect, useState } from 'react'
import { BaseBoxShapeUtil, type Editor, HTMLContainer, type TLShape } from 'tldraw'
import { defaultShapeProps } from '../../../shared/canvas/shape-defaults.ts'
import { CANVAS_SHAPE_PROPS } from '../../../shared/canvas/shape-props.ts'
import { useShapeInUse } from '../use-shape-in-use.ts'
import './todo.css'

type TodoShape = TLShape<'todo'>

export const TODO_SHAPE_TYPE = 'todo' as const

/** A card with one thing to do. */
export class TodoShapeUtil extends BaseBoxShapeUtil<TodoShape> {
  static override type = TODO_SHAPE_TYPE
  static override props = CANVAS_SHAPE_PROPS.todo

  /**
   * The card's own inputs take the typing, so the canvas needs no editing mode for it.
   */
  override canEdit(): boolean {
    return false
  }

  override getDefaultProps(): TodoShape['props'] {
    return defaultShapeProps('todo')
  }

  override getText({ props }: TodoShape): string {
    return props.text
  }

  override getIndicatorPath({ props: { h, w } }: TodoShape): Path2D {
    const path = new Path2D()
    path.roundRect(0, 0, w, h, 8)
    return path
  }

  override component(shape: TodoShape) {
    return <TodoCard editor={this.editor} shape={shape} />
  }
}

function TodoCard({ editor, shape }: { editor: Editor; shape: TodoShape }) {
  const { checked, h, text, w } = shape.props
  const isInUse = useShapeInUse(editor, shape.id)
  // What is typed is there at once, wherever the canvas is with drawing it.
  const [typed, setTyped] = useState(text)
  // Brings in text that changed elsewhere, such as by an undo. After typing here it sets the same
  // value again.
  useEffect(() => setTyped(text), [text])

  // Tells the canvas that an event is taken, so that a press on an input doesn't also select or
  // drag the card.
  const mark = (event: Parameters<Editor['markEventAsHandled']>[0]) => editor.markEventAsHandled(event)
  const keptPointer = { onPointerDown: mark, onTouchEnd: mark, onTouchStart: mark }
  const update = (props: Partial<TodoShape['props']>) =>
    editor.updateShape({ id: shape.id, props, type: TODO_SHAPE_TYPE })
  // Keys stay in the field, or letters would trigger tool shortcuts. Escape hands the focus back
  // to the canvas.
  const pressKey = (event: KeyboardEvent) => {
    event.stopPropagation()
    if (event.key === 'Escape') editor.getContainer().focus({ preventScroll: true })
  }
  return (
    <HTMLContainer
      className="canvas-todo"
      data-checked={checked || undefined}
      inert={!isInUse}
      style={{ height: h, pointerEvents: isInUse ? 'all' : 'none', width: w }}
    >
      <input
        aria-label="Mark todo complete"
        checked={checked}
        className="canvas-todo__check"
        type="checkbox"
        {...keptPointer}
        onChange={event => {
          // Must come before the update, so that one undo takes back just this check.
          editor.markHistoryStoppingPoint('check todo')
          update({ checked: event.currentTarget.checked })
        }}
      />
      <input
        aria-label="Todo text"
        className="canvas-todo__text"
        placeholder="Enter a todo..."
        readOnly={checked}
        type="text"
        value={typed}
        // A card that is done is moved by its text, too.
        {...(!checked && keptPointer)}
        onChange={event => {
          // The local copy goes first, so the field never waits for the shape to come back with
          // the new text.
          setTyped(event.currentTarget.value)
          update({ text: event.currentTarget.value })
        }}
        onFocus={() => editor.markHistoryStoppingPoint('type todo')}
        onKeyDown={pressKey}
        onKeyDownCapture={mark}
        onKeyUp={event => event.stopPropagation()}
        onKeyUpCapture={mark}
      />
    </HTMLContainer>
  )
}
