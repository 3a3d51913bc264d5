import { ArrowShapeUtil, type TLArrowShape } from 'tldraw'
import { canvasFontFaces } from '../canvas-fonts.ts'

/** The kit's arrows, with labels in the same font as everything else. */
export class LabelledArrowShapeUtil extends ArrowShapeUtil {
  override getFontFaces(arrow: TLArrowShape) {
    return canvasFontFaces(super.getFontFaces(arrow))
  }
}
