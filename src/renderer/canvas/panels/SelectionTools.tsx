/*
 * Decides which properties panel is open and draws it together with the toolbars over the
 * selection. The toolbars and the panels' close buttons write one piece of state, the requested
 * kind, and shownPanelKind weighs it against the kind of the only selected shape. The panel that
 * results also sets an attribute on the editor's container.
 */
import { useEffect, useState } from 'react'
import { useEditor, useValue } from 'tldraw'
import { GroupToolbar } from '../element-toolbar/GroupToolbar.tsx'
import { ShapeStyleToolbar } from '../element-toolbar/ShapeStyleToolbar.tsx'
import { ElementPropertiesPanel } from './ElementPropertiesPanel.tsx'
import { FramePropertiesPanel } from './FramePropertiesPanel.tsx'
import {
  type PropertiesPanelKind,
  panelKindOf,
  shownPanelKind,
  toggleElementPropertiesKind,
} from './properties-panel.ts'
import { TextPropertiesPanel } from './TextPropertiesPanel.tsx'
import './panels.css'

/** The bar over what is selected, and the panel with everything else that can be set. */
export function SelectionTools() {
  const editor = useEditor()
  // Undefined means that no panel has been asked for.
  const [requested, setRequested] = useState<PropertiesPanelKind>()
  const count = useValue('selected count', () => editor.getSelectedShapeIds().length, [editor])
  const onlySelected = useValue('selected kind', () => {
    const shape = editor.getOnlySelectedShape()
    return shape ? panelKindOf(shape) : undefined
  }, [editor])
  useEffect(() => {
    // Going from one single shape to another leaves the count at 1, so the request survives. The
    // effect runs only when the count changes, so a panel asked for while three shapes are
    // selected stays until that number does.
    if (count !== 1) setRequested(undefined)
  }, [count])

  const shown = shownPanelKind(requested, onlySelected)
  const hasPanel = shown !== undefined
  useEffect(() => {
    // What the kit lays over the canvas makes room.
    const container = editor.getContainer()
    container.toggleAttribute('data-properties', hasPanel)
    // Also runs on unmount, so the container does not keep making room for a panel that is gone.
    return () => container.removeAttribute('data-properties')
  }, [editor, hasPanel])

  // Closing clears the request whatever its kind, since there is only one.
  const openAs = (kind: PropertiesPanelKind) => (open: boolean) => setRequested(open ? kind : undefined)
  const close = () => setRequested(undefined)
  return (
    <>
      <ShapeStyleToolbar
        elementPropertiesOpen={shown === 'element'}
        framePropertiesOpen={shown === 'frame'}
        textPropertiesOpen={shown === 'text'}
        onElementPropertiesOpenChange={openAs('element')}
        onFramePropertiesOpenChange={openAs('frame')}
        onTextPropertiesOpenChange={openAs('text')}
      />
      <GroupToolbar
        isPropertiesOpen={hasPanel}
        onToggleProperties={() => setRequested(toggleElementPropertiesKind)}
      />
      {shown === 'element' && <ElementPropertiesPanel onClose={close} />}
      {shown === 'frame' && <FramePropertiesPanel onClose={close} />}
      {shown === 'text' && <TextPropertiesPanel onClose={close} />}
    </>
  )
}
