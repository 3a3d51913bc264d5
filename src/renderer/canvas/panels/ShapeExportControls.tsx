/*
 * Exports a single shape as PNG or SVG through tldraw, with the chosen format and the last failure
 * kept in local state.
 */
import { useState } from 'react'
import { exportAs, type TLShapeId, useEditor } from 'tldraw'
import { Button } from '../../controls/button.tsx'
import { OptionSelect } from '../style/OptionSelect.tsx'
import { PanelSection } from './PropertiesPanel.tsx'

const FORMATS = [
  { label: 'PNG', value: 'png' },
  { label: 'SVG', value: 'svg' },
] as const

/** Saves one shape as a picture of its own. */
export function ShapeExportControls({ id }: { id: TLShapeId }) {
  const editor = useEditor()
  const [format, setFormat] = useState<'png' | 'svg'>('png')
  const [error, setError] = useState<string>()
  const save = async () => {
    // Takes away the message of an earlier attempt before the new one starts.
    setError(undefined)
    try {
      // The await matters: without it a rejected export would slip past the catch and show no
      // message.
      await exportAs(editor, [id], { format, padding: 0.1 })
    } catch (failure) {
      // Anything can be thrown, so what is no Error gets a general message.
      setError(failure instanceof Error ? failure.message : 'Export failed. Please try again.')
    }
  }
  return (
    <PanelSection title="Export">
      <div className="flex gap-1.5">
        <OptionSelect label="Export format" options={FORMATS} value={format} onChange={setFormat} />
        <Button size="sm" variant="outline" onClick={save}>
          Export
        </Button>
      </div>
      {error && (
        <p role="alert" className="text-destructive text-xs">
          {error}
        </p>
      )}
    </PanelSection>
  )
}
