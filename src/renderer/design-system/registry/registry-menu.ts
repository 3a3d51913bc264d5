import { BlocksIcon, ComponentIcon, LayoutTemplateIcon, type LucideIcon } from 'lucide-react'
import { REGISTRY_ITEMS, type RegistryItem, type RegistryItemType } from '../registry-data.ts'

/** What is shown beside the sidebar: an entry by its name, the tokens, or without any the home page. */
export type Selection = string | undefined

export const TOKENS_PAGE = '__tokens'

export const REGISTRY_SIDEBAR_GROUPS: readonly {
  icon: LucideIcon
  label: string
  type: RegistryItemType
}[] = [
  { icon: LayoutTemplateIcon, label: 'Blocks', type: 'registry:block' },
  { icon: BlocksIcon, label: 'Components', type: 'registry:component' },
  { icon: ComponentIcon, label: 'UI Primitives', type: 'registry:ui' },
]

export function matchingItems(type: RegistryItemType, search = ''): RegistryItem[] {
  const query = search.trim().toLowerCase()
  return REGISTRY_ITEMS.filter(
    item => item.type === type && `${item.name} ${item.title}`.toLowerCase().includes(query),
  )
}
