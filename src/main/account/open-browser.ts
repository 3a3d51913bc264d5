import { shell } from 'electron'

type Hook = () => Promise<void>

let hook: Hook | undefined

/** For whatever must be ready before the browser can lead back here. A later hook replaces an earlier one. */
export function setBeforeBrowserOpenHook(next: Hook): void {
  hook = next
}

export async function runBeforeBrowserOpenHook(): Promise<void> {
  await hook?.()
}

/** Opens a page that ends with a link back into the application. */
export async function openBrowserWithReturn(address: string): Promise<void> {
  await runBeforeBrowserOpenHook()
  await shell.openExternal(address)
}
