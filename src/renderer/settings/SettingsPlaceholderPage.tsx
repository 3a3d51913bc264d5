/*
 * Renders a settings page that consists of a title and a card with one fixed notice; the title is
 * the category's label, or “Settings” when no category is given.
 */
import { Card } from '../controls/card.tsx'
import { cn } from '../controls/cn.ts'
import { SETTINGS_CARD_CLASS, SettingsHeader } from './SettingsRow.tsx'
import type { SettingsCategory } from './settings-navigation.ts'

/** Stands in for a page that is still to come. */
export function SettingsPlaceholderPage({ category }: { category?: SettingsCategory }) {
  return (
    <>
      <SettingsHeader title={category?.label ?? 'Settings'} />
      <Card className={cn(SETTINGS_CARD_CLASS, 'px-4 py-8 text-center text-muted-foreground')}>
        We're still building this part of Corvana.
      </Card>
    </>
  )
}
