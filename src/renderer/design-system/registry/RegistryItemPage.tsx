/*
 * Shows one registry entry: its title, its description beside a button that copies the install
 * command, and its preview. The caller picks the entry and passes the way back, so the page itself
 * holds nothing but the copied flag from `useCopy`. That flag swaps the icon on the button.
 */
import { CheckIcon, CopyIcon } from 'lucide-react'
import { memo } from 'react'
import { useCopy } from '../../base/use-copy.ts'
import { Button } from '../../controls/button.tsx'
import { RegistryItemPreview } from '../previews/RegistryItemPreview.tsx'
import type { RegistryItem } from '../registry-data.ts'
import { BackToHome } from './BackToHome.tsx'

/** One entry at work, and how to have it in a project of one's own. */
export const RegistryItemPage = memo(function RegistryItemPage({
  item,
  onBack,
}: {
  /**
   * `name` goes into the command and `title` into the heading: an entry named `button` copies `npx
   * shadcn@latest add registry/button`.
   */
  item: RegistryItem
  /**
   * Compared by identity under `memo`, so a function made anew on each render of the parent draws
   * this page again too.
   */
  onBack: () => void
}) {
  const { copy, isCopied } = useCopy()
  return (
    <>
      <BackToHome onClick={onBack} />
      <h2 className="font-semibold text-2xl">{item.title}</h2>
      <section className="flex flex-col gap-4 rounded-xl border bg-card p-4 text-card-foreground">
        <header className="flex flex-col gap-1">
          <h3 className="font-semibold text-base">Preview</h3>
          <div className="flex flex-wrap items-center gap-2">
            <p className="min-w-0 grow basis-52 text-muted-foreground">{item.description}</p>
            <Button
              aria-label="Copy the install command to the clipboard"
              size="icon"
              title="Copy the install command to the clipboard"
              variant="outline"
              onClick={() => copy(`npx shadcn@latest add registry/${item.name}`)}
            >
              {isCopied ? <CheckIcon /> : <CopyIcon />}
            </Button>
            <Button disabled variant="outline">
              Open in v0
            </Button>
          </div>
        </header>
        <RegistryItemPreview item={item} />
      </section>
    </>
  )
})
