import type { SvgExportContext } from 'tldraw'
import { buildDomComponentPage, domComponentText } from '../../../../shared/canvas/designed-page.ts'
import { defaultShapeProps } from '../../../../shared/canvas/shape-defaults.ts'
import { CANVAS_SHAPE_PROPS, type CanvasShape } from '../../../../shared/canvas/shape-props.ts'
import { getScaledShapeSize } from '../../../../shared/canvas/shape-scale.ts'
import { ipc } from '../../../base/ipc.ts'
import { EmbeddedShapeUtil } from '../frame/EmbeddedShapeUtil.ts'
import { DomComponentView } from './DomComponentView.tsx'

export type DomComponentShape = CanvasShape<'dom-component'>

/** A page that an agent has designed, alive on the canvas. */
export class DomComponentShapeUtil extends EmbeddedShapeUtil<DomComponentShape> {
  static override type = 'dom-component' as const
  static override props = CANVAS_SHAPE_PROPS['dom-component']

  override getDefaultProps(): DomComponentShape['props'] {
    return defaultShapeProps('dom-component')
  }

  override getText({ props }: DomComponentShape): string {
    return domComponentText(props)
  }

  override component(shape: DomComponentShape) {
    return <DomComponentView editor={this.editor} shape={shape} />
  }

  override async toSvg(shape: DomComponentShape, context: SvgExportContext) {
    // Nobody could read a small one.
    const url = context.scale < 1 ? undefined : await pictureOf(shape.props)
    const { h, w } = getScaledShapeSize(shape)
    return url ? <image height={h} href={url} width={w} /> : super.toSvg(shape, context)
  }
}

async function pictureOf({ h, w, ...page }: DomComponentShape['props']): Promise<string | undefined> {
  try {
    const size = { height: Math.round(h), width: Math.round(w) }
    const html = buildDomComponentPage(page)
    return (await ipc.client.workspace.captureDesignedPage({ html, size })).url
  } catch (error) {
    console.warn('A designed page could not be drawn.', error)
    return undefined
  }
}
