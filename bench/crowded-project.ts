/*
 * Writes a project of 200 folders with 100 empty files each, and a workspace record that lists 500
 * document tabs without writing any documents for them. A home can be used once, since creating
 * `.corvana` a second time throws.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import path from 'node:path'

const FOLDERS = 200
const FILES_A_FOLDER = 100
const TASKS = 500

/** 20,000 files and 500 Tasks. */
export function crowdedProject(home: string): string {
  const folder = path.join(home, 'crowded')
  for (let parent = 0; parent < FOLDERS; parent += 1) {
    mkdirSync(path.join(folder, `part ${parent}`), { recursive: true })
    for (let index = 0; index < FILES_A_FOLDER; index += 1) {
      // Numbers run on across folders: file 7 of `part 3` is `report 307.txt`.
      writeFileSync(path.join(folder, `part ${parent}`, `report ${parent * FILES_A_FOLDER + index}.txt`), '')
    }
  }
  const tabs = Array.from({ length: TASKS }, (_, index) => ({
    id: `document-${1_760_000_000_000 + index}-${index}`,
    kind: 'document',
    title: `Report ${index}`,
  }))
  mkdirSync(path.join(folder, '.corvana'))
  const record = { activeTabId: null, layout: {}, schemaVersion: 1, tabs }
  writeFileSync(path.join(folder, '.corvana/workspace.json'), JSON.stringify(record))
  return folder
}
