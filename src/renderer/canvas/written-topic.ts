import { EditorAtom, type TLShapeId } from 'tldraw'

/** The topic of a mind map that is being written. The canvas kit knows only of shapes. */
export const writtenTopic = new EditorAtom<{ shapeId: TLShapeId; topicId: string } | undefined>(
  'written topic',
  () => undefined,
)
