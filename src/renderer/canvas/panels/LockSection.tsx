/*
 * Renders a section with one button that turns a shape's lock on or off, its icon and words naming
 * what a click will do.
 */
import { LockIcon, LockOpenIcon } from 'lucide-react'
import { type TLShape, useEditor } from 'tldraw'
import { Button } from '../../controls/button.tsx'
import { toggleShapeLock } from '../element-toolbar/shape-writers.ts'
import { PanelSection } from './PropertiesPanel.tsx'
import { PANEL_MARKS, panelKindOf } from './properties-panel.ts'

export function LockSection({ name, shape }: { name: string; shape: TLShape }) {
  const editor = useEditor()
  // This is the shape's own flag, so a shape held only by a locked parent still offers "Lock".
  const { id, isLocked } = shape
  return (
    <PanelSection title="Lock">
      <Button
        className="w-full"
        size="sm"
        variant="outline"
        onClick={() => toggleShapeLock(editor, id, `${PANEL_MARKS[panelKindOf(shape)]}:lock`)}
      >
        {isLocked ? <LockOpenIcon aria-hidden /> : <LockIcon aria-hidden />}
        {isLocked ? `Unlock ${name}` : `Lock ${name}`}
      </Button>
    </PanelSection>
  )
}
