import type { ComponentType } from 'react'
import { EmbedShapeUtil, type TLAnyShapeUtilConstructor, type TLComponents } from 'tldraw'
import type { CanvasShapeType } from '../../shared/canvas/shape-props.ts'
import { AgentSimulationClearButton } from './AgentSimulationClearButton.tsx'
import { CanvasBackground } from './appearance/CanvasBackground.tsx'
import { CanvasFailure } from './CanvasFailure.tsx'
import { CanvasSelectionContextReporter } from './content/context/CanvasSelectionContextReporter.ts'
import { DomComponentShapeUtil } from './content/design/DomComponentShapeUtil.tsx'
import { DocumentShapeUtil } from './content/document/DocumentShapeUtil.tsx'
import { MultiTableShapeUtil } from './content/table/MultiTableShapeUtil.tsx'
import { ExternalContent } from './ExternalContent.ts'
import { CropToolbar } from './element-toolbar/CropToolbar.tsx'
import { FrameBorderGlowOverlay } from './fills/FrameBorderGlowOverlay.tsx'
import { FrameStyledShapeUtil } from './fills/FrameStyledShapeUtil.tsx'
import { GeoFillShapeUtil } from './fills/GeoFillShapeUtil.tsx'
import { ImageEffectsShapeUtil } from './fills/ImageEffectsShapeUtil.tsx'
import { LabelledArrowShapeUtil } from './fills/LabelledArrowShapeUtil.ts'
import { NoteTextStyleShapeUtil } from './fills/NoteTextStyleShapeUtil.tsx'
import { StyledTextShapeUtil } from './fills/StyledTextShapeUtil.tsx'
import { ContextNodeShapeUtil } from './flow/ContextNodeShapeUtil.tsx'
import { FlowEdgeShapeUtil } from './flow/FlowEdgeShapeUtil.tsx'
import { FlowNodeShapeUtil } from './flow/FlowNodeShapeUtil.tsx'
import { FlowRunsOwner } from './flow/FlowRunsOwner.ts'
import { FlowLines, FlowOverlay } from './flow/overlay/FlowOverlay.tsx'
import { FlowchartShapeUtil } from './flowchart/FlowchartShapeUtil.tsx'
import { HandDrawnShapeUtil } from './HandDrawnShapeUtil.ts'
import { LargePageCanvas } from './LargePageCanvas.tsx'
import { MindMapShapeUtil } from './mind-map/MindMapShapeUtil.tsx'
import { CanvasNavigationPanel } from './navigation/CanvasNavigationPanel.tsx'
import { SelectionTools } from './panels/SelectionTools.tsx'
import { SelectionHandles } from './SelectionHandles.tsx'
import { CanvasTextClipboard } from './text-clipboard.ts'
import { TodoShapeUtil } from './todo/TodoShapeUtil.tsx'
import { CanvasMainToolbar } from './toolbar/CanvasMainToolbar.tsx'
import { AskedBookmarkShapeUtil, AskedVideoShapeUtil } from './web/AskedMedia.tsx'

/**
 * Where what belongs to a canvas plugs in, one line each. `index.ts` tells how to write what stands here.
 */

type KitShapeType =
  'arrow' | 'bookmark' | 'draw' | 'embed' | 'frame' | 'geo' | 'image' | 'note' | 'text' | 'video'

/** How each type of shape looks and behaves. */
const SHAPE_VIEWS: Record<CanvasShapeType, TLAnyShapeUtilConstructor> &
  Partial<Record<KitShapeType, TLAnyShapeUtilConstructor>> = {
  arrow: LabelledArrowShapeUtil,

  blocknote: DocumentShapeUtil,

  bookmark: AskedBookmarkShapeUtil,

  'context-node': ContextNodeShapeUtil,

  'dom-component': DomComponentShapeUtil,

  draw: HandDrawnShapeUtil,

  'flow-edge': FlowEdgeShapeUtil,

  'flow-node': FlowNodeShapeUtil,

  // The page may not frame the web: a link stays a bookmark.
  embed: EmbedShapeUtil.configure({ embedDefinitions: [] }),

  frame: FrameStyledShapeUtil,

  geo: GeoFillShapeUtil,

  image: ImageEffectsShapeUtil,

  'mind-elixir': MindMapShapeUtil,

  'multi-table': MultiTableShapeUtil,

  note: NoteTextStyleShapeUtil,

  'react-flow': FlowchartShapeUtil,

  text: StyledTextShapeUtil,

  todo: TodoShapeUtil,

  video: AskedVideoShapeUtil,
}

/** Components of the kit that have another one in their place, or none. */
export const CANVAS_KIT_COMPONENTS: TLComponents = {
  Background: CanvasBackground,

  Canvas: LargePageCanvas,

  ErrorFallback: CanvasFailure,

  Grid: null,

  HelperButtons: null,

  HelpMenu: null,

  ImageToolbar: CropToolbar,

  MenuPanel: null,

  NavigationPanel: CanvasNavigationPanel,

  OnTheCanvas: FlowLines,

  SelectionBackground: SelectionHandles,

  SharePanel: null,

  StylePanel: null,

  Toolbar: CanvasMainToolbar,

  VideoToolbar: null,
}

/** What lies over the drawing and under the kit's menus, by its name and in this order. */
export const CANVAS_IN_FRONT: Record<string, ComponentType> = {
  AgentSimulationClearButton,

  FlowOverlay,

  FrameBorderGlowOverlay,

  SelectionTools,
}

/** What needs the editor and draws nothing, or draws elsewhere. */
export const CANVAS_COMPANIONS: Record<string, ComponentType> = {
  CanvasSelectionContextReporter,

  CanvasTextClipboard,

  ExternalContent,

  FlowRunsOwner,
}

/**
 * The keys of `SHAPE_VIEWS` are dropped here, because tldraw finds a class by its static `type`. A
 * key that differs from that type would go unnoticed, so keep the two alike when adding a line.
 * Being made once, the array stays the same object from one rendering to the next and doesn't look
 * like a changed prop. It has nothing for the kit's `line` and `highlight`: an editor built from
 * this array alone would not know them, whereas the `Tldraw` component adds its default classes
 * and lets the ones given replace those of the same type.
 */
export const CANVAS_SHAPE_UTILS = Object.values(SHAPE_VIEWS)
