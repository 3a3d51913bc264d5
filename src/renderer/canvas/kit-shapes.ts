import { GeoShapeUtil, TextShapeUtil } from 'tldraw'
import { CANVAS_TEXT_MIGRATIONS } from '../../shared/canvas/schema.ts'
import { defaultTextProps, GEO_DEFAULTS } from '../../shared/canvas/shape-defaults.ts'
import { CANVAS_GEO_PROPS, CANVAS_TEXT_PROPS } from '../../shared/canvas/shape-props.ts'

/** Shapes of the kit that hold more here than the kit knows. */

export class CanvasGeoShapeUtil extends GeoShapeUtil {
  static override props = CANVAS_GEO_PROPS

  override getDefaultProps() {
    return { ...super.getDefaultProps(), ...GEO_DEFAULTS }
  }
}

export class CanvasTextShapeUtil extends TextShapeUtil {
  static override props = CANVAS_TEXT_PROPS as unknown as typeof TextShapeUtil.props
  static override migrations = CANVAS_TEXT_MIGRATIONS as typeof TextShapeUtil.migrations

  override getDefaultProps() {
    return defaultTextProps() as ReturnType<TextShapeUtil['getDefaultProps']>
  }
}
