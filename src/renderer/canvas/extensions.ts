import type { ComponentType } from 'react'
import { EmbedShapeUtil, type TLAnyShapeUtilConstructor, type TLComponents } from 'tldraw'
import type { CanvasShapeType } from '../../shared/canvas/shape-props.ts'
import { AgentSimulationClearButton } from './AgentSimulationClearButton.tsx'
import { CanvasBackground } from './appearance/CanvasBackground.tsx'
import { CanvasSelectionContextReporter } from './content/context/CanvasSelectionContextReporter.ts'
import { DomComponentShapeUtil } from './content/design/DomComponentShapeUtil.tsx'
import { DocumentShapeUtil } from './content/document/DocumentShapeUtil.tsx'
import { MultiTableShapeUtil } from './content/table/MultiTableShapeUtil.tsx'
import { ExternalContent } from './ExternalContent.ts'
import { GroupToolbar } from './element-toolbar/GroupToolbar.tsx'
import { FlowchartShapeUtil } from './flowchart/FlowchartShapeUtil.tsx'
import { CanvasGeoShapeUtil, CanvasTextShapeUtil } from './kit-shapes.ts'
import { MindMapShapeUtil } from './mind-map/MindMapShapeUtil.tsx'
import { CanvasNavigationPanel } from './navigation/CanvasNavigationPanel.tsx'
import { plainBox } from './PlainBoxShapeUtil.tsx'
import { CanvasTextClipboard } from './text-clipboard.ts'
import { TodoShapeUtil } from './todo/TodoShapeUtil.tsx'
import { CanvasMainToolbar } from './toolbar/CanvasMainToolbar.tsx'

/**
 * Where what belongs to a canvas plugs in, one line each. `index.ts` tells how to write what stands here.
 */

type KitShapeType = 'embed' | 'frame' | 'geo' | 'image' | 'note' | 'text'

/** How each type of shape looks and behaves. One that is a plain box still waits for its view. */
const SHAPE_VIEWS: Record<CanvasShapeType, TLAnyShapeUtilConstructor> &
  Partial<Record<KitShapeType, TLAnyShapeUtilConstructor>> = {
  blocknote: DocumentShapeUtil,

  'context-node': plainBox('context-node'),

  'dom-component': DomComponentShapeUtil,

  'flow-edge': plainBox('flow-edge'),

  'flow-node': plainBox('flow-node'),

  // The page may not frame the web: a link stays a bookmark.
  embed: EmbedShapeUtil.configure({ embedDefinitions: [] }),

  geo: CanvasGeoShapeUtil,

  'mind-elixir': MindMapShapeUtil,

  'multi-table': MultiTableShapeUtil,

  'react-flow': FlowchartShapeUtil,

  text: CanvasTextShapeUtil,

  todo: TodoShapeUtil,
}

/** Components of the kit that have another one in their place, or none. */
export const CANVAS_KIT_COMPONENTS: TLComponents = {
  Background: CanvasBackground,

  Grid: null,

  HelperButtons: null,

  HelpMenu: null,

  MenuPanel: null,

  NavigationPanel: CanvasNavigationPanel,

  SharePanel: null,

  Toolbar: CanvasMainToolbar,
}

/** What lies over the drawing and under the kit's menus, by its name and in this order. */
export const CANVAS_IN_FRONT: Record<string, ComponentType> = {
  AgentSimulationClearButton,

  GroupToolbar,
}

/** What needs the editor and draws nothing, or draws elsewhere. */
export const CANVAS_COMPANIONS: Record<string, ComponentType> = {
  CanvasSelectionContextReporter,

  CanvasTextClipboard,

  ExternalContent,
}

export const CANVAS_SHAPE_UTILS = Object.values(SHAPE_VIEWS)

/** Whether a shape of this type can be looked at. The toolbar offers nothing else. */
export function hasView(type: CanvasShapeType): boolean {
  return !('isPlain' in SHAPE_VIEWS[type])
}
