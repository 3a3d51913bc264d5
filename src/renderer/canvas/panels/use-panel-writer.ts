import { useMemo } from 'react'
import { type TLShape, useEditor } from 'tldraw'
import { markStyleStep } from '../style/style-step.ts'
import { PANEL_MARKS, panelKindOf } from './properties-panel.ts'

/** What of a shape can change. `meta` and `props` hold only what is new. */
export interface ShapeChange {
  meta?: object
  opacity?: number
  props?: object
  rotation?: number
  x?: number
  y?: number
}

export interface PanelWriter {
  /** `field` names the step for the history. Without one it still belongs to the last. */
  change: (change: ShapeChange, field?: string) => void
  /** For what the kit does by itself, such as turning a shape. */
  mark: (field: string) => void
}

export function usePanelWriter({ id, type }: Pick<TLShape, 'id' | 'type'>): PanelWriter {
  const editor = useEditor()
  return useMemo(() => {
    const prefix = PANEL_MARKS[panelKindOf({ type })]
    const mark = (field: string) => markStyleStep(editor, `${prefix}:${field}`)
    return {
      change(change, field) {
        if (editor.getShape(id)?.type !== type) return
        if (field !== undefined) mark(field)
        editor.updateShape({ ...change, id, type } as Parameters<typeof editor.updateShape>[0])
      },
      mark,
    }
  }, [editor, id, type])
}
