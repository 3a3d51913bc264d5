/*
 * Checks how a request's file name or title is split into the offered name and its ending.
 */
import { expect, test } from 'vitest'
import type { SaveToFilesRequest } from '../../shared/window-records.ts'
import { saveNameOf } from './save-name.ts'

const target = { projectId: 'p', tabId: 't' }

// "Costs.TABLE" matches its kind's ending in any case and gets it back in lowercase.
// "report.final.PDF" is split at the last dot and keeps its capitals.
test.each<[Omit<SaveToFilesRequest, 'projectId' | 'tabId'>, string, string]>([
  [{ fileType: 'document', title: 'Plan.md' }, 'Plan', '.md'],
  [{ fileType: 'document', title: 'Plan' }, 'Plan', '.md'],
  [{ fileType: 'table', title: 'Costs.TABLE' }, 'Costs', '.table'],
  [{ fileName: 'report.final.PDF', fileType: 'session-asset', title: 'x' }, 'report.final', '.PDF'],
  [{ fileName: 'README', fileType: 'session-asset', title: 'x' }, 'README', ''],
])('%j is offered as %j and %j', (request, name, extension) => {
  expect(saveNameOf({ ...target, ...request } as SaveToFilesRequest)).toEqual({ extension, name })
})
