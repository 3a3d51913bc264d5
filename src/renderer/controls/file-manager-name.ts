import { isMac } from './is-mac.ts'

/** The program that shows the system's files, as a sentence names it. Only macOS has one name for it everywhere. */
export const FILE_MANAGER_NAME = isMac ? 'Finder' : 'the file manager'

export const REVEAL_LABEL = isMac ? 'Reveal in Finder' : 'Show in file manager'
