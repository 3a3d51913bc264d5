/*
 * Shows the buttons for one topic of a mind map and runs the chosen action on it. The map says
 * which topic that is; its place on the page is turned into a place in the viewport, and the bar
 * is drawn there in the editor's container, outside the shape. The place is worked out again
 * whenever the layout or the camera changes.
 */
import { ImagePlusIcon, ListPlusIcon, ListTreeIcon, type LucideIcon, Trash2Icon } from 'lucide-react'
import { createPortal } from 'react-dom'
import { useValue } from 'tldraw'
import { FloatingToolbarButton } from '../controls.tsx'
import { CanvasElementToolbar } from '../element-toolbar/CanvasElementToolbar.tsx'
import type { MindMap } from './mind-map.ts'
import { MIND_MAP_NODE_ACTIONS, type MindMapNodeAction, runTopicAction } from './topic-actions.ts'

/**
 * Typed by action, so a new action without an icon does not compile.
 */
const ICONS: Record<MindMapNodeAction, LucideIcon> = {
  'add-child': ListTreeIcon,
  'add-sibling': ListPlusIcon,
  delete: Trash2Icon,
  'insert-image': ImagePlusIcon,
}

/**
 * Added after the conversion to the viewport, so the distance is in screen pixels and does not
 * grow with the zoom.
 */
const GAP = 8

/** Stands below the topic that was clicked, as large at every zoom. */
export function MindMapNodeToolbar({ map }: { map: MindMap }) {
  const { editor } = map
  const id = useValue(map.toolbarTopicId)
  const place = useValue('topic toolbar place', () => {
    // Read only to subscribe: without this the bar would stay behind when a new layout moves the
    // topic.
    map.layout.get()
    // The id can outlive its topic, for instance after a deletion. Then there is no place, and
    // nothing is drawn.
    const topic = id === undefined ? undefined : map.find(id)
    return topic && editor.pageToViewport(map.belowTopic(topic))
  }, [editor, id, map])
  if (id === undefined || !place) return null
  return createPortal(
    <div className="mind-map-toolbar" style={{ left: place.x, top: place.y + GAP }}>
      <CanvasElementToolbar
        label="Node toolbar"
        wheelPassthroughEditor={editor}
        // The topics keep the keyboard.
        onMouseDown={event => event.preventDefault()}
      >
        {MIND_MAP_NODE_ACTIONS.map(({ action, label }) => {
          const Icon = ICONS[action]
          return (
            <FloatingToolbarButton
              key={action}
              data-mind-action={action}
              label={label}
              onClick={() => runTopicAction(map, action, id)}
            >
              <Icon aria-hidden strokeWidth={1.5} />
            </FloatingToolbarButton>
          )
        })}
      </CanvasElementToolbar>
    </div>,
    editor.getContainer(),
  )
}
