/*
 * Shows the kit's image tools in the bar, or a text field in their place while the alt text is
 * being written. One flag switches between the two, and closing the field brings the tools back.
 * The draft lives in the field's own state and reaches the shape on saving alone, so cancelling
 * has nothing to undo.
 */
import { CheckIcon, XIcon } from 'lucide-react'
import { useState } from 'react'
import { DefaultImageToolbarContent, type TLShapeId, TldrawUiToolbar, useEditor } from 'tldraw'
import { FloatingToolbarButton } from '../controls.tsx'
import { markStyleStep } from '../style/style-step.ts'

/** The kit's tools for a picture: another one, cropping, saving, and the words that stand for it. */
export function ImageToolbarControls({ shapeId }: { shapeId: TLShapeId }) {
  const editor = useEditor()
  const [isWriting, setIsWriting] = useState(false)
  if (isWriting) return <ImageAltTextEditor shapeId={shapeId} onClose={() => setIsWriting(false)} />
  return (
    <TldrawUiToolbar
      className="canvas-image-tools"
      label="Image tools"
      orientation="horizontal"
      tooltipSide="top"
    >
      <DefaultImageToolbarContent
        imageShapeId={shapeId}
        isManipulating={false}
        onEditAltTextStart={() => setIsWriting(true)}
        onManipulatingEnd={() => {
          // Ends what `onManipulatingStart` began: no shape is being cropped any more, and the
          // select tool is idle again.
          editor.setCroppingShape(null)
          editor.setCurrentTool('select.idle')
        }}
        onManipulatingStart={() => editor.setCurrentTool('select.crop.idle')}
      />
    </TldrawUiToolbar>
  )
}

function ImageAltTextEditor({ onClose, shapeId }: { onClose: () => void; shapeId: TLShapeId }) {
  const editor = useEditor()
  const image = editor.getShape(shapeId)
  // Read once, when the field opens. A change made to the alt text elsewhere in the meantime
  // doesn't reach the draft, and saving overwrites it.
  const [text, setText] = useState(image?.type === 'image' ? image.props.altText : '')
  const save = () => {
    // The image may have been deleted while the text was written. Then nothing is saved, but the
    // field closes all the same. An empty text is saved like any other and clears the old one.
    if (editor.getShape(shapeId)?.type === 'image') {
      markStyleStep(editor, 'canvas-image-toolbar:alt-text')
      editor.updateShape({ id: shapeId, props: { altText: text }, type: 'image' })
    }
    onClose()
  }
  return (
    <>
      <input
        // biome-ignore lint/a11y/noAutofocus: whoever opens it wants to write
        autoFocus
        aria-label="Image alt text"
        className="h-8 w-52 bg-transparent px-2 text-xs outline-none"
        placeholder="Image alt text"
        value={text}
        onChange={event => setText(event.target.value)}
        onKeyDown={event => {
          if (event.key !== 'Enter' && event.key !== 'Escape') return
          event.preventDefault()
          // Without this, Escape would go on to the toolbar around the field, which answers it by
          // moving the focus to the canvas.
          event.stopPropagation()
          if (event.key === 'Enter') save()
          else onClose()
        }}
      />
      <FloatingToolbarButton label="Save image alt text" onClick={save}>
        <CheckIcon aria-hidden strokeWidth={1.5} />
      </FloatingToolbarButton>
      <FloatingToolbarButton label="Cancel image alt text editing" onClick={onClose}>
        <XIcon aria-hidden strokeWidth={1.5} />
      </FloatingToolbarButton>
    </>
  )
}
