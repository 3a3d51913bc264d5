import { useMemo } from 'react'
import { type Editor, type TLShapeId, useValue } from 'tldraw'

/** The same list as long as it holds the same: it is read again whenever anything on the canvas moves. */
export function useShapeIds(editor: Editor, read: (editor: Editor) => TLShapeId[]): TLShapeId[] {
  const ids = useValue('shape ids', () => read(editor).join(' '), [editor, read])
  return useMemo(() => ids.split(' ').filter(Boolean) as TLShapeId[], [ids])
}
