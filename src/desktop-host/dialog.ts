import { platformObject } from './unavailable.ts'

/** Nobody sits in front of this host, so questions get the cancelling answer. Tests replace these functions with their own. */
export const dialog = platformObject('dialog', {
  showOpenDialog: async () => ({ canceled: true, filePaths: [] as string[] }),
  showOpenDialogSync: () => undefined,
  showSaveDialog: async () => ({ canceled: true, filePath: '' }),
  showSaveDialogSync: () => '',
  showMessageBox: async (...args: unknown[]) => ({
    response: cancelAnswer(args.at(-1) as { cancelId?: number; buttons?: string[] }),
    checkboxChecked: false,
  }),
  showMessageBoxSync: (...args: unknown[]) =>
    cancelAnswer(args.at(-1) as { cancelId?: number; buttons?: string[] }),
  showErrorBox: (title: string, text: string) => console.error(`${title}\n${text}`),
})

/** The button that changes nothing. */
export function cancelAnswer({ cancelId, buttons = [] }: { cancelId?: number; buttons?: string[] }): number {
  if (cancelId !== undefined) return cancelId
  return Math.max(
    0,
    buttons.findIndex(label => /^(cancel|no)$/i.test(label)),
  )
}
