import type { RegistryItem } from '../registry-data.ts'
import { BLOCK_PREVIEWS, BlankPreview, COMPONENT_PREVIEWS, LayoutPreview } from './block-previews.tsx'
import { DISPLAY_PREVIEWS } from './display-previews.tsx'
import { INPUT_PREVIEWS } from './input-previews.tsx'
import { OVERLAY_PREVIEWS } from './overlay-previews.tsx'
import type { PreviewTable } from './preview-table.ts'
import { RegistryPreviewBox } from './RegistryPreviewBox.tsx'
import { STATE_PREVIEWS } from './state-previews.tsx'

const PRIMITIVE_PREVIEWS: PreviewTable = {
  ...DISPLAY_PREVIEWS,
  ...INPUT_PREVIEWS,
  ...OVERLAY_PREVIEWS,
  ...STATE_PREVIEWS,
}

/** An entry of the catalogue at work, with sample content. Nothing in it reaches beyond its box. */
export function RegistryItemPreview({ item }: { item: RegistryItem }) {
  const Preview = previewOf(item)
  // Another entry begins afresh, also where both show the same.
  return <RegistryPreviewBox key={item.name}>{Preview && <Preview title={item.title} />}</RegistryPreviewBox>
}

export function previewOf({ name, type }: Pick<RegistryItem, 'name' | 'type'>) {
  if (type === 'registry:block') return BLOCK_PREVIEWS[name] ?? BlankPreview
  if (type === 'registry:component') return COMPONENT_PREVIEWS[name] ?? LayoutPreview
  return PRIMITIVE_PREVIEWS[name]
}
