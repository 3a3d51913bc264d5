import { act, createElement } from 'react'
import { createRoot } from 'react-dom/client'
import { afterEach, expect, it, vi } from 'vitest'
import { isRouteOnProject, sameCanvasSearch } from '../workspace/canvas-search.ts'
import { RendererErrorBoundary } from './RendererErrorBoundary.tsx'
import { showStartupFailure } from './startup-failure.ts'
import { windowRootFor } from './window-roots.ts'

afterEach(() => vi.restoreAllMocks())

it('offers a reload when the application can not run', () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => undefined)
  document.body.innerHTML = '<div id="app"><i>half</i></div>'
  showStartupFailure(new Error('chunk'))
  expect(document.getElementById('app')!.textContent).toBe('Unable to start. Please reload.Reload')
  document.body.innerHTML = ''
  showStartupFailure(new Error('no root'))
  expect(log.mock.calls.map(([label]) => label)).toEqual(['[renderer-startup]', '[renderer-startup]'])
})

it('lets a small window that can not run be closed, which answers the main one', () => {
  vi.spyOn(console, 'error').mockImplementation(() => undefined)
  const completeWorkspaceCloseDialog = vi.fn(() => new Promise(() => undefined))
  vi.stubGlobal('browser', { completeWorkspaceCloseDialog })
  history.replaceState(null, '', '?corvanaView=native-workspace-close-dialog')
  document.body.innerHTML = '<div id="app"></div>'
  showStartupFailure(new Error('chunk'))
  document.querySelectorAll('button')[1]!.click()
  expect(completeWorkspaceCloseDialog).toHaveBeenCalledWith('cancel')
  history.replaceState(null, '', '?')
  vi.unstubAllGlobals()
})

it('opens the main application for any view that is not an overlay', () => {
  const main = windowRootFor('')
  expect(windowRootFor('?corvanaView=unknown')).toBe(main)
  expect(windowRootFor('?corvanaView=constructor')).toBe(main)
  expect(windowRootFor('?corvanaView=native-image-preview')).not.toBe(main)
})

it('shows the same as before where only empty fields differ', () => {
  const search = { workspaceTabId: 'a' }
  expect(sameCanvasSearch(search, { ...search, projectId: undefined })).toBe(true)
  expect(sameCanvasSearch(search, { ...search, sidebarPage: 'new-task' })).toBe(false)
  expect(isRouteOnProject({ projectId: 'p' }, 'p')).toBe(false)
})

function Broken(): never {
  throw new Error('broken')
}

it('replaces a page that fails while drawing, and logs why', () => {
  Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true })
  const log = vi.spyOn(console, 'error').mockImplementation(() => undefined)
  const element = document.createElement('div')
  act(() => createRoot(element).render(createElement(RendererErrorBoundary, null, createElement(Broken))))
  expect(element.textContent).toBe(
    'Something went wrongReload the page to recover. Unsaved changes may be lost.Reload',
  )
  const labels = log.mock.calls.map(([label]) => label)
  expect(labels).toEqual(expect.arrayContaining(['[renderer-error]', '[renderer-route-error]']))
})
