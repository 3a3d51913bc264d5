/** Every control as the catalogue of design systems shows it, over the window and inside a box. */
import '../../src/renderer/controls/theme.css'
import { StrictMode, Suspense, useState } from 'react'
import { createRoot } from 'react-dom/client'
import { Button } from '../../src/renderer/controls/button.tsx'
import { Dialog, DialogContent, DialogTitle } from '../../src/renderer/controls/dialog.tsx'
import { Textarea } from '../../src/renderer/controls/textarea.tsx'
import { Toaster } from '../../src/renderer/controls/toast.tsx'
import { TooltipProvider } from '../../src/renderer/controls/tooltip.tsx'
import { previewOf } from '../../src/renderer/design-system/previews/RegistryItemPreview.tsx'
import { RegistryPreviewBox } from '../../src/renderer/design-system/previews/RegistryPreviewBox.tsx'
import { REGISTRY_ITEMS } from '../../src/renderer/design-system/registry-data.ts'
import { ComponentTreeRenderer } from '../../src/renderer/design-system/tree/ComponentTreeRenderer.tsx'
import { parseComponentTree } from '../../src/shared/design-system/component-tree.ts'

/**
 * Other types of registry items are left out, so they need no preview for this page to render.
 */
const CONTROLS = REGISTRY_ITEMS.filter(({ type }) => type === 'registry:ui')
/** What opens something. Ids are there once a page: the others are shown over the window alone. */
const OVERLAYS = ['alert-dialog', 'dialog', 'drawer', 'dropdown-menu', 'popover', 'select', 'sheet']

/** One that something else than a trigger of its own opens. */
function OpenedDialog() {
  // The button stands outside the Dialog and merely sets this state, so the dialog is not told
  // which element opened it.
  const [open, setOpen] = useState(false)
  return (
    <>
      <Button onClick={() => setOpen(true)}>Without a trigger</Button>
      <Dialog open={open} onOpenChange={setOpen}>
        <DialogContent aria-describedby={undefined}>
          <DialogTitle>Opened</DialogTitle>
        </DialogContent>
      </Dialog>
    </>
  )
}

/** An interface as an agent would build it, from what the test writes into the field. */
function ComponentTree() {
  const [text, setText] = useState('')
  // Parsed again at each change of the text; a falsy result leaves the box empty. The renderer is
  // keyed by the text, so another text mounts a new one and nothing is carried over from the tree
  // before, such as a dialog that had been closed.
  const tree = parseComponentTree(text)
  return (
    <>
      <Textarea aria-label="Tree" value={text} onChange={event => setText(event.target.value)} />
      <div data-testid="component-tree" className="h-80 overflow-hidden border">
        {tree && (
          <Suspense>
            <ComponentTreeRenderer
              key={text}
              initialInteractionState="{}"
              tabId=""
              tree={tree}
              workspaceTabs={[]}
              onOutputChange={() => {}}
            />
          </Suspense>
        )}
      </div>
    </>
  )
}

const root = document.body.appendChild(document.createElement('main'))
// The whole query has to be ?dark: with ?dark=1 the page stays light. Set before the first render,
// so nothing is drawn in the wrong theme first.
document.documentElement.classList.toggle('dark', window.location.search === '?dark')
createRoot(root).render(
  <StrictMode>
    <TooltipProvider>
      <h1>Controls</h1>
      {CONTROLS.map(item => {
        const Preview = previewOf(item)
        // One control without a preview brings down the whole page. The heading then never stays,
        // and a test that waits for it fails instead of passing over the gap.
        if (!Preview) throw new Error(`The catalogue shows no "${item.name}".`)
        // An overlay has this element in two places. React mounts each on its own, so opening the
        // one over the window leaves the state of the one in the box alone.
        const preview = <Preview title={item.title} />
        // The test ids join name and place, as in "dialog over the window" and "dialog in a box";
        // controls.test.ts finds its frames by these exact words.
        return (
          <section key={item.name} className="flex gap-4 p-4">
            <div data-testid={`${item.name} over the window`} className="flex-1">
              {preview}
            </div>
            {OVERLAYS.includes(item.name) && (
              <div data-testid={`${item.name} in a box`} className="flex-1">
                <RegistryPreviewBox>{preview}</RegistryPreviewBox>
              </div>
            )}
          </section>
        )
      })}
      <OpenedDialog />
      <ComponentTree />
      <Toaster />
    </TooltipProvider>
  </StrictMode>,
)
