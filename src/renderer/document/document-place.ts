/** Where a document belongs: media are kept in its project, and links lead from its file's folder. */
export interface DocumentPlace {
  filePath?: string | undefined
  /** The Task or shape that shows it, as agents are told. */
  id?: string | undefined
  /** It is looked at among the files, without a Task of its own. */
  isPreview?: boolean
  projectId?: string | undefined
}

const places = new WeakMap<object, () => DocumentPlace>()

/** Asked each time, since a file that is open may be renamed. */
export function setDocumentPlace(editor: object, place: () => DocumentPlace): void {
  places.set(editor, place)
}

/** Blocks and menus find here what the editor doesn't know of its document. */
export function documentPlaceOf(editor: object): DocumentPlace {
  return places.get(editor)?.() ?? {}
}
