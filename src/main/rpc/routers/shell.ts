/*
 * Lets the page copy text, open links and open local files through the system. Links are limited
 * by their kind, whereas a file needs an absolute path and the user's consent in a dialog.
 */
import path from 'node:path'
import { clipboard, dialog, shell } from 'electron'
import { z } from 'zod'
import { isExternalLink } from '../../../shared/external-link.ts'
import { UserError } from '../../base/user-error.ts'
import { rpcProcedureBuilder } from '../../windows/ipc-context.ts'

/**
 * Counted in UTF-16 units, as string lengths are, not in bytes.
 */
const COPIED_TEXT_LIMIT = 1_048_576

/**
 * Looks at the form alone, not at whether the file exists.
 */
const localPathSchema = z
  .string()
  .min(1)
  .max(32_768)
  .refine(file => !file.includes('\0') && path.isAbsolute(file), 'Expected an absolute local file path.')

/** Characters that turn the writing around or break the line could make a program look like a picture. */
const asItReads = (file: string) => file.replace(/[\p{Cc}\p{Bidi_Control}]/gu, '\ufffd')

export const shellRouter = {
  copyText: rpcProcedureBuilder
    .input(z.object({ text: z.string().min(1).max(COPIED_TEXT_LIMIT) }))
    .handler(({ input }) => clipboard.writeText(input.text)),

  openExternalLink: rpcProcedureBuilder
    .input(z.object({ url: z.url().refine(isExternalLink, 'Only web, mail and phone links can be opened.') }))
    .handler(({ input }) => shell.openExternal(input.url)),

  /** Opening a file may run it, so the user confirms every one. */
  openLocalFile: rpcProcedureBuilder.input(z.object({ path: localPathSchema })).handler(async ({ input }) => {
    const { response } = await dialog.showMessageBox({
      type: 'question',
      message: 'Open local file?',
      detail: asItReads(input.path),
      buttons: ['Open', 'Cancel'],
      defaultId: 1,
      cancelId: 1,
      noLink: true,
    })
    // Cancelling ends the call without an error, so the page gets the same answer as after
    // opening.
    if (response !== 0) return
    // `openPath` doesn't reject when it fails: it resolves to the error text.
    const failure = await shell.openPath(input.path)
    if (failure) throw new UserError(failure)
  }),
}
