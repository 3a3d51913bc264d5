import type { TLShape } from 'tldraw'

/** Which panel stands at the right edge of a canvas. There is one at most, and it follows the selection. */
export type PropertiesPanelKind = 'element' | 'frame' | 'text'

export function panelKindOf({ type }: Pick<TLShape, 'type'>): PropertiesPanelKind {
  return type === 'frame' || type === 'text' ? type : 'element'
}

/** What was asked for gives way to what is selected. */
export function shownPanelKind(
  requested: PropertiesPanelKind | undefined,
  onlySelected: PropertiesPanelKind | undefined,
): PropertiesPanelKind | undefined {
  return requested && (onlySelected ?? requested)
}

/** For the button that several selected shapes, or a group, have in their bar. */
export function toggleElementPropertiesKind(
  requested: PropertiesPanelKind | undefined,
): PropertiesPanelKind | undefined {
  return requested === 'element' ? undefined : 'element'
}

/** Names the steps of the history. */
export const PANEL_MARKS: Record<PropertiesPanelKind, string> = {
  element: 'canvas-element-properties',
  frame: 'canvas-frame-properties',
  text: 'canvas-text-properties',
}
