import type { Rectangle } from '../view.ts'

/** With this the viewer's page ends the conversation when it is closed. A connection that was cut says nothing. */
export const FAREWELL = 4000

/** One page as it is seen: a window's own, or a view's in it. */
export interface Layer extends Rectangle {
  page: number
  window: number
  radius: number
  /** The text of the title bar, for windows that leave it to the desktop. */
  title?: string
  /** A window that wants an answer first lies over this one. */
  blocked: boolean
}

export interface MenuEntry {
  id: number
  label: string
  keys: string
  enabled: boolean
  checked: boolean
  isSeparator: boolean
  /** What it needs from the desktop's clipboard before it is chosen. */
  pastes: boolean
  items?: MenuEntry[]
}

export interface Question {
  title: string
  message: string
  detail: string
  buttons: string[]
  defaultButton: number
  cancelButton: number
}

/** Which files or folders the user shall name. */
export interface FileQuestion {
  title: string
  button: string
  folder: string
  /** Of the file to save; files to open have theirs already. */
  name?: string
  folders: boolean
  several: boolean
}

/** A field of a page that takes a day, a time or a colour. */
export interface FieldQuestion {
  type: string
  label: string
  value: string
  min: string
  max: string
  step: string
}

export interface FolderListing {
  folder: string
  parent: string
  /** The one in it that was named. */
  file?: string
  /** Why there is nothing to list. */
  problem?: string
  entries: { name: string; isFolder: boolean }[]
}

export interface PictureKind {
  /** What its receipt has to name. */
  number: number
  /** How many of its points lie side by side where the page counts one. */
  density: number
  /** Packed with losses. A better one follows as soon as the page rests. */
  isPreview: boolean
  /** Whether the page has such ones at the moment. */
  hasPreviews: boolean
  /** The picture holds these alone. All else stays as it is shown. */
  changed?: ChangedRows
}

/** The parts of a picture, one below the other, and where they belong. All are equally wide. */
export interface ChangedRows {
  x: number
  width: number
  runs: [y: number, height: number][]
  /** Not packed: red, green, blue and opacity of one point after the other. */
  isBare: boolean
}

/** What the viewer's page is told. */
export type Told =
  /** For an address that opens once: what opens from now on. */
  | { type: 'key'; key: string }
  /** The page says this when it leaves, in case that the connection breaks off before. */
  | { type: 'entered'; farewell: string }
  | { type: 'layers'; layers: Layer[] }
  /** Followed by the picture itself. */
  | ({ type: 'picture'; page: number } & PictureKind)
  /** Another tab shows the application now. */
  | { type: 'taken' }
  | { type: 'ended' }
  /** The connection lives, and so many of the user's deeds in this tab have arrived. */
  | { type: 'pulse'; heard: number }
  | { type: 'cursor'; cursor: string }
  | { type: 'clipboard'; parts: Record<string, string> }
  | { type: 'link'; address: string }
  | { type: 'menu'; id: number; place?: { x: number; y: number }; entries: MenuEntry[]; isList?: boolean }
  | { type: 'question'; id: number; question: Question }
  /** The application has its answer, or no longer wants one. */
  | { type: 'withdrawn'; id: number }
  | { type: 'files'; id: number; question: FileQuestion }
  | { type: 'folder'; id: number; listing: FolderListing }
  | { type: 'field'; id: number; place?: { x: number; y: number }; question: FieldQuestion }

interface Pointer {
  page: number
  x: number
  y: number
  button: number
  buttons: number
  clicks: number
  modifiers: number
}

export interface Key {
  isDown: boolean
  key: string
  code: string
  keyCode: number
  location: number
  isRepeat: boolean
  modifiers: number
}

/** What the user did in it. */
export type Done =
  | { type: 'size'; width: number; height: number; density: number }
  | { type: 'drawn'; page: number; number: number }
  | ({ type: 'pointer'; kind: 'mousePressed' | 'mouseReleased' | 'mouseMoved' } & Pointer)
  | ({ type: 'wheel'; deltaX: number; deltaY: number } & Pointer)
  | ({ type: 'key' } & Key)
  | { type: 'text'; text: string }
  | { type: 'composition'; text: string; start: number; end: number }
  | { type: 'clipboard'; parts: Record<string, string> }
  | { type: 'dropped'; page: number; x: number; y: number; files: string[] }
  | { type: 'move'; window: number; x: number; y: number }
  | { type: 'close'; window: number }
  | { type: 'folder'; id: number; folder: string; create: boolean }
  | { type: 'answer'; id: number; answer: unknown }
