import { type BrowserWindow, dialog } from 'electron'

let question: Promise<string | null> | undefined

async function ask(window: BrowserWindow): Promise<string | null> {
  const { canceled, filePaths } = await dialog.showOpenDialog(window, {
    title: 'Choose project folder',
    properties: ['openDirectory', 'createDirectory'],
  })
  return (!canceled && filePaths[0]) || null
}

/** Asks for a folder over the given window. The second click of a double click joins the question of the first. */
export function chooseProjectFolder(window: BrowserWindow): Promise<string | null> {
  question ??= ask(window).finally(() => {
    question = undefined
  })
  return question
}
