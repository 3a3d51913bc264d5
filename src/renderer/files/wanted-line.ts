import { ValueStore } from '../controls/value-store.ts'

/** Where a link leads in the file that it has opened, until the file's view has gone there. */
export const wantedLine = new ValueStore<{ filePath: string; line: number } | undefined>(undefined)
