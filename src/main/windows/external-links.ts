import { shell } from 'electron'
import { isExternalLink } from '../../shared/external-link.ts'

/** Hands a link that a page followed to the system's browser, mail or phone application; drops every other kind. */
export function openExternalLink(url: string): void {
  if (!isExternalLink(url)) return
  shell.openExternal(url).catch(error => console.warn('No application opened the link:', error))
}
