import { EventEmitter } from 'node:events'
import { moveToTrash } from './trash.ts'
import { platformObject } from './unavailable.ts'

/*
 * The desktop around the windows. Nobody sits in front of this host: what a person's desktop would open is only told.
 * Tests replace these functions with their own.
 */

const told = (what: string, target: string) => console.log(`Not opened on this host (${what}): ${target}`)

export const shell = platformObject('shell', {
  openExternal: async (address: string) => told('system browser', address),
  openPath: async (file: string) => {
    told('its own program', file)
    return ''
  },
  showItemInFolder: (file: string) => told('file manager', file),
  trashItem: moveToTrash,
  beep: () => {},
})

class NativeTheme extends EventEmitter {
  #source: 'system' | 'light' | 'dark' = 'system'
  get themeSource() {
    return this.#source
  }
  set themeSource(source) {
    if (source === this.#source) return
    this.#source = source
    this.emit('updated')
  }
  get shouldUseDarkColors(): boolean {
    return this.#source === 'dark'
  }
}
export const nativeTheme = new NativeTheme()
