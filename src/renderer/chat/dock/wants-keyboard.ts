import { ValueStore } from '../../controls/value-store.ts'

/** The user has asked for the chat: the keyboard goes to its message box as soon as there is one. */
export const wantsKeyboard = new ValueStore(false)
