import { ValueStore } from '../base/value-store.ts'

export interface ShellMessage {
  title: string
  description: string
}

/** One message that the user has to take note of, over everything else in the main window. */
export const shellMessage = new ValueStore<ShellMessage | undefined>(undefined)
