import { ValueStore } from '../base/value-store.ts'
import { onWindowEvent } from '../base/window-events.ts'

export interface BrowserAudioState {
  isAudible: boolean
  isMuted: boolean
}

/** Which browser Tasks play sound, by Task: also those whose row is folded away. */
export const browserAudio = new ValueStore<ReadonlyMap<string, BrowserAudioState>>(new Map())

export function followBrowserAudio(): () => void {
  return onWindowEvent('corvana:workspace-tab-browser-audio-change', ({ isAudible, isMuted, tabId }) => {
    browserAudio.set(new Map(browserAudio.get()).set(tabId, { isAudible, isMuted }))
  })
}
