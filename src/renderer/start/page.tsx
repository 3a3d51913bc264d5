import './page.css'
import { StrictMode } from 'react'
import { createRoot } from 'react-dom/client'
import { followColorScheme, markPlatform } from '../base/page-preferences.ts'
import { undoTypedWordsTogether } from '../controls/field-undo.ts'
import { keepFocusOfDisabled } from '../controls/kept-focus.ts'
import { tellLostAnimationEnds } from '../controls/lost-animation-ends.ts'
import { dropStrayPresses } from '../controls/stray-presses.ts'
import { RendererErrorBoundary } from './RendererErrorBoundary.tsx'
import { windowRootFor } from './window-roots.ts'

/** Mounts the root that belongs to this window. Whatever fails before the first render reaches the page entry. */
export async function startPage(): Promise<void> {
  const element = document.getElementById('app')
  if (!element) throw new Error('Root element with id "app" not found')
  const { load, transparent } = windowRootFor(window.location.search)
  if (transparent) makePageTransparent(element)
  followColorScheme()
  markPlatform()
  undoTypedWordsTogether()
  tellLostAnimationEnds(document.body)
  dropStrayPresses(window)
  keepFocusOfDisabled(window)
  if (!load) return
  const Root = await load()
  createRoot(element).render(
    <StrictMode>
      <RendererErrorBoundary>
        <Root />
      </RendererErrorBoundary>
    </StrictMode>,
  )
}

function makePageTransparent(element: HTMLElement): void {
  document.documentElement.style.backgroundColor = 'transparent'
  document.body.style.backgroundColor = 'transparent'
  document.body.style.backgroundImage = 'none'
  element.style.backgroundColor = 'transparent'
}
