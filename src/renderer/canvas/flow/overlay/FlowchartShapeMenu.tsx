/*
 * Offers three shapes where a flowchart line was let go, then creates the chosen one there, joins
 * it to the source node and selects it. Creating doesn't call onClose: that comes from PlacedMenu
 * when the menu reports that it is closed.
 */
import { CircleIcon, DiamondIcon, type LucideIcon, SquareIcon } from 'lucide-react'
import type { Editor } from 'tldraw'
import { DropdownMenuItem, DropdownMenuLabel } from '../../../controls/dropdown-menu.tsx'
import { createFlowchartNode, createFlowEdge, type FlowchartGeo, pointInParent } from '../flow-edges.ts'
import { isFlowchartGeo } from '../flow-handles.ts'
import type { FlowchartDrop } from './FlowchartDots.tsx'
import { PlacedMenu } from './PlacedMenu.tsx'

const FLOWCHART_SHAPE_CHOICES: readonly { geo: FlowchartGeo; icon: LucideIcon; label: string }[] = [
  { geo: 'ellipse', icon: CircleIcon, label: '椭圆形' },
  { geo: 'rectangle', icon: SquareIcon, label: '矩形' },
  { geo: 'diamond', icon: DiamondIcon, label: '菱形' },
]

interface FlowchartShapeMenuProps {
  drop: FlowchartDrop
  editor: Editor
  onClose: () => void
}

/** Asks which node a flowchart goes on with. */
export function FlowchartShapeMenu({ drop, editor, onClose }: FlowchartShapeMenuProps) {
  const create = (geo: FlowchartGeo) => () => {
    // The drop holds only an id, and the node can be deleted or changed while the menu is open. In
    // that case nothing is created.
    const source = editor.getShape(drop.source)
    if (!source || !isFlowchartGeo(source)) return
    // Set before both changes, so one undo takes back the node along with its edge.
    editor.markHistoryStoppingPoint('add flowchart node')
    // The new node gets the same parent as the source, for instance a frame, so its position has
    // to be in that parent's space and not the page's.
    const { x, y } = pointInParent(editor, source.parentId, drop.pagePoint)
    const id = createFlowchartNode(editor, geo, source.parentId, x, y)
    createFlowEdge(editor, source, { id })
    editor.select(id)
  }
  return (
    <PlacedMenu editor={editor} label="选择图形" pagePoint={drop.pagePoint} onClose={onClose}>
      <DropdownMenuLabel>选择图形</DropdownMenuLabel>
      {FLOWCHART_SHAPE_CHOICES.map(({ geo, icon: Icon, label }) => (
        <DropdownMenuItem key={geo} onSelect={create(geo)}>
          <Icon />
          {label}
        </DropdownMenuItem>
      ))}
    </PlacedMenu>
  )
}
