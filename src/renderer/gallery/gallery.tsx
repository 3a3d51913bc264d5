/** Every control in every state, for looking at while working on the kit. It is no part of the application. */
import '../controls/theme.css'
import { StrictMode, useState } from 'react'
import { createRoot } from 'react-dom/client'
import { Toaster } from '../controls/toast.tsx'
import { ToggleGroup, ToggleGroupItem } from '../controls/toggle-group.tsx'
import { TooltipProvider } from '../controls/tooltip.tsx'
import { REGISTRY_THEME_VARIABLES } from '../design-system/index.ts'
import { ButtonSection } from './ButtonSection.tsx'
import { ContentSection } from './ContentSection.tsx'
import { FieldSection } from './FieldSection.tsx'
import { OverlaySection } from './OverlaySection.tsx'
import { TreeSection } from './TreeSection.tsx'

/**
 * The type, the check of the address and the toggle buttons are all derived from this list, so a
 * new name appears in the three at once. Its effect on the page still has to be added in
 * applyTheme.
 */
const themes = ['light', 'dark', 'nature'] as const
type Theme = (typeof themes)[number]

/**
 * Dark is a class on the root element, nature a set of inline variables, and light the absence of
 * both. Each call settles both parts, so going from nature to dark leaves no inline values behind
 * to win over the stylesheet.
 */
function applyTheme(theme: Theme) {
  const { classList, style } = document.documentElement
  classList.toggle('dark', theme === 'dark')
  for (const [name, value] of Object.entries(REGISTRY_THEME_VARIABLES)) {
    if (theme === 'nature') style.setProperty(name, value)
    else style.removeProperty(name)
  }
}

/**
 * An address with ?theme=dark gives dark; with no theme or an unknown one, such as ?theme=blue, it
 * gives light.
 */
function themeFromAddress(): Theme {
  const wanted = new URLSearchParams(window.location.search).get('theme')
  return themes.find(theme => theme === wanted) ?? 'light'
}

function Gallery({ initialTheme }: { initialTheme: Theme }) {
  const [theme, setTheme] = useState(initialTheme)
  return (
    <TooltipProvider>
      <main className="mx-auto flex max-w-5xl flex-col gap-8 p-8">
        <header className="flex items-center justify-between">
          <h1 className="font-semibold text-xl">Controls</h1>
          <ToggleGroup
            type="single"
            variant="outline"
            aria-label="Theme"
            value={theme}
            onValueChange={value => {
              const chosen = themes.find(name => name === value)
              // A value outside the list, such as an empty one when the current item is switched
              // off, changes nothing, so one theme stays chosen.
              if (!chosen) return
              applyTheme(chosen)
              setTheme(chosen)
            }}
          >
            {themes.map(name => (
              <ToggleGroupItem key={name} value={name}>
                {name}
              </ToggleGroupItem>
            ))}
          </ToggleGroup>
        </header>
        <ButtonSection />
        <FieldSection />
        <ContentSection />
        <OverlaySection />
        <TreeSection />
      </main>
      <Toaster theme={theme === 'dark' ? 'dark' : 'light'} />
    </TooltipProvider>
  )
}

const initialTheme = themeFromAddress()
// Applied before the first render, because Gallery touches the root element only when the choice
// changes.
applyTheme(initialTheme)
createRoot(document.getElementById('gallery')!).render(
  <StrictMode>
    <Gallery initialTheme={initialTheme} />
  </StrictMode>,
)
