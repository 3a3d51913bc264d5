export interface OfficeEditorState {
  error: string | null
  /** The path that the editor writes. */
  filePath: string
  /** Its page is loaded. */
  ready: boolean
  /** Only for an imported document: it is still the copy that was made for editing. */
  sessionDraft?: boolean
}

export interface OfficeLayout {
  bounds: { x: number; y: number; width: number; height: number }
  visible: boolean
}
