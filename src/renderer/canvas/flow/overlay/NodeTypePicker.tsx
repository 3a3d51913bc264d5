/*
 * Asks for the kind of node while some flow node on the page has a pending connection. Whether the
 * menu is open isn't kept here but follows from that node: clearing its connection leaves nothing
 * to find, and the menu goes away. Choosing "Text" passes no design system, and the other entries
 * pass the id of their tab.
 */
import { type Editor, useValue } from 'tldraw'
import {
  DropdownMenuItem,
  DropdownMenuLabel,
  DropdownMenuSeparator,
} from '../../../controls/dropdown-menu.tsx'
import { useWorkspace } from '../../../workspace/workspace-store.ts'
import { createPendingFlowNode } from '../flow-edges.ts'
import { clearFlowConnection } from '../flow-handle-drag.ts'
import { nodeWithPendingConnection } from './flow-graph.ts'
import { PlacedMenu } from './PlacedMenu.tsx'

/** Asks what a connection is to lead to that was let go over empty canvas. */
export function NodeTypePicker({ editor }: { editor: Editor }) {
  const open = useValue('pending connection', () => nodeWithPendingConnection(editor), [editor])
  const tabs = useWorkspace(workspace => workspace?.tabs) ?? []
  if (!open) return null
  const { pending, shape } = open
  const designSystems = tabs.filter(({ kind }) => kind === 'design-system')
  const close = () => {
    // The card can be deleted while the menu is open, and then there is no connection left to
    // clear.
    if (editor.getShape(shape.id)?.type === 'flow-node') clearFlowConnection(editor, shape)
  }
  const create = (designSystemTabId?: string) => () => {
    // Read before the connection is cleared. The handle and the point come from `pending` of this
    // render, which clearing doesn't take away.
    const source = editor.getShape(shape.id)
    close()
    if (source?.type !== 'flow-node') return
    // Comes after the clearing, so undoing the new node doesn't go back to the pending connection
    // and open the menu again.
    editor.markHistoryStoppingPoint('add joined flow node')
    createPendingFlowNode('prompt', source, designSystemTabId, editor, pending, pending.handle)
  }
  return (
    <PlacedMenu editor={editor} label="Select node type" pagePoint={pending} onClose={close}>
      <DropdownMenuLabel>Select node type</DropdownMenuLabel>
      <DropdownMenuItem onSelect={create()}>Text</DropdownMenuItem>
      {designSystems.length > 0 && (
        <>
          <DropdownMenuSeparator />
          <DropdownMenuLabel>Design System</DropdownMenuLabel>
          {designSystems.map(({ id, title }) => (
            <DropdownMenuItem key={id} onSelect={create(id)}>
              <span className="truncate">{title}</span>
            </DropdownMenuItem>
          ))}
        </>
      )}
    </PlacedMenu>
  )
}
