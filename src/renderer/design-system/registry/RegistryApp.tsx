/*
 * Shows one page of the registry beside a sidebar and holds the choice that links them. Sidebar
 * and home page report a choice through `select`, which decides between the tokens page, an item's
 * page and the home page. The caller's `style` is spread after the default theme variables, so its
 * tokens win and missing ones fall back.
 */
import { MenuIcon } from 'lucide-react'
import { type CSSProperties, useCallback, useRef, useState } from 'react'
import type { TokenValues } from '../../../shared/design-system/design-system-document.ts'
import { Button } from '../../controls/button.tsx'
import { REGISTRY_ITEMS, REGISTRY_THEME_VARIABLES } from '../registry-data.ts'
import { RegistryHomePage } from './RegistryHomePage.tsx'
import { RegistryItemPage } from './RegistryItemPage.tsx'
import { RegistrySidebar } from './RegistrySidebar.tsx'
import { RegistryTokensPage } from './RegistryTokensPage.tsx'
import { type Selection, TOKENS_PAGE } from './registry-menu.ts'

export interface RegistryAppProps {
  /** The tokens as custom properties: everything shown here is drawn in them. */
  style: CSSProperties
  /**
   * Handed on to the tokens page only; the colors drawn here come from `style`.
   */
  tokenValues: TokenValues
}

/** A small catalogue of all controls, drawn in the colours of one design system. */
export function RegistryApp({ style, tokenValues }: RegistryAppProps) {
  // `undefined` stands for the home page, which is therefore shown first.
  const [selection, setSelection] = useState<Selection>()
  // Matters only in containers narrower than 30rem, where the fixed sidebar is hidden and an
  // overlay takes its place.
  const [isMenuOpen, setMenuOpen] = useState(false)
  const content = useRef<HTMLDivElement>(null)
  // Kept stable so that the memoized home page is not drawn again when, say, the menu opens.
  const select = useCallback((next: Selection) => {
    setSelection(next)
    setMenuOpen(false)
    // The pages share this scroll container, so without the reset a new page would open at the old
    // one's offset.
    content.current?.scrollTo({ top: 0 })
  }, [])
  const goHome = useCallback(() => select(undefined), [select])
  // A name that matches no item gives `undefined` here, and the home page is shown.
  const item = REGISTRY_ITEMS.find(({ name }) => name === selection)
  return (
    <div
      className="@container relative flex min-h-0 min-w-0 flex-1 bg-background text-foreground"
      style={{ ...REGISTRY_THEME_VARIABLES, ...style }}
    >
      <RegistrySidebar
        className="hidden @3xl:w-60 w-44 @min-[30rem]:flex"
        selection={selection}
        onSelect={select}
      />
      <div ref={content} className="min-w-0 flex-1 overflow-y-auto">
        <div className="@container mx-auto flex max-w-4xl flex-col gap-4 p-6">
          {selection === TOKENS_PAGE ? (
            <RegistryTokensPage tokenValues={tokenValues} onBack={goHome} />
          ) : item ? (
            <RegistryItemPage item={item} onBack={goHome} />
          ) : (
            <RegistryHomePage onSelect={select} />
          )}
        </div>
      </div>
      {isMenuOpen && (
        <RegistrySidebar
          className="absolute inset-0 z-40 @min-[30rem]:hidden w-full"
          selection={selection}
          onSelect={select}
        />
      )}
      <Button
        aria-label="Open registry menu"
        className="absolute top-3 right-5 z-50 @min-[30rem]:hidden bg-background"
        size="icon"
        variant="outline"
        onClick={() => setMenuOpen(true)}
      >
        <MenuIcon />
      </Button>
    </div>
  )
}
