/*
 * Shows the controls for several selected shapes: aligning, distributing, moving, rotating and
 * flipping them. Buttons place a mark and then call the editor with all the ids. The fields for
 * position and rotation get the same mark function and turn a drag or an arrow key into a
 * difference that is applied to the whole selection.
 */
import {
  AlignCenterHorizontalIcon,
  AlignCenterVerticalIcon,
  AlignEndHorizontalIcon,
  AlignEndVerticalIcon,
  AlignHorizontalSpaceAroundIcon,
  AlignStartHorizontalIcon,
  AlignStartVerticalIcon,
  AlignVerticalSpaceAroundIcon,
} from 'lucide-react'
import { type TLShapeId, useEditor } from 'tldraw'
import { Button } from '../../controls/button.tsx'
import { scrubStepForModifiers } from '../style/numeric-input.ts'
import { markStyleStep } from '../style/style-step.ts'
import { useDrag } from '../style/use-drag.ts'
import { TransformButtons } from './PositionSection.tsx'
import { PanelGrid, PanelIconButton, PanelSection } from './PropertiesPanel.tsx'
import { PANEL_MARKS } from './properties-panel.ts'

/**
 * The icons are named after the line that is drawn, so a vertical line goes with 'left'. `op` is
 * handed to the editor as it stands and also serves as key and mark, while `name` completes the
 * spoken label, as in "Align selected elements left".
 */
const ALIGNMENTS = [
  { icon: AlignStartVerticalIcon, name: 'left', op: 'left', tooltip: 'Align left' },
  {
    icon: AlignCenterVerticalIcon,
    name: 'horizontally centered',
    op: 'center-horizontal',
    tooltip: 'Align horizontal centers',
  },
  { icon: AlignEndVerticalIcon, name: 'right', op: 'right', tooltip: 'Align right' },
  { icon: AlignStartHorizontalIcon, name: 'top', op: 'top', tooltip: 'Align top' },
  {
    icon: AlignCenterHorizontalIcon,
    name: 'vertically centered',
    op: 'center-vertical',
    tooltip: 'Align vertical centers',
  },
  { icon: AlignEndHorizontalIcon, name: 'bottom', op: 'bottom', tooltip: 'Align bottom' },
] as const

/**
 * The titles and labels append "ly" to `op`, which gives "horizontally" and "vertically"; another
 * value has to survive that too.
 */
const DISTRIBUTIONS = [
  { icon: AlignHorizontalSpaceAroundIcon, label: 'Horizontal', op: 'horizontal' },
  { icon: AlignVerticalSpaceAroundIcon, label: 'Vertical', op: 'vertical' },
] as const

/**
 * Two shapes have a single gap between them, so there is nothing to even out below three.
 */
const LEAST_TO_DISTRIBUTE = 3

/** Puts several shapes in order, and moves and turns them together. */
export function MultiSelectionProperties({ ids }: { ids: TLShapeId[] }) {
  const editor = useEditor()
  // Puts the element panel's prefix before the action, so 'align-left' becomes that prefix, a
  // colon and 'align-left'.
  const mark = (action: string) => markStyleStep(editor, `${PANEL_MARKS.element}:${action}`)
  const canDistribute = ids.length >= LEAST_TO_DISTRIBUTE
  return (
    <>
      <PanelSection title="Alignment">
        <fieldset aria-label="Align selected elements" className="grid grid-cols-3 justify-items-center">
          {ALIGNMENTS.map(({ icon: Icon, name, op, tooltip }) => (
            <PanelIconButton
              key={op}
              label={`Align selected elements ${name}`}
              tooltip={tooltip}
              onClick={() => {
                // The mark goes before the change, here and in the other handlers, so that the
                // step starts ahead of what it covers.
                mark(`align-${op}`)
                editor.alignShapes(ids, op)
              }}
            >
              <Icon aria-hidden />
            </PanelIconButton>
          ))}
        </fieldset>
      </PanelSection>
      <PanelSection title="Distribution">
        <PanelGrid>
          {DISTRIBUTIONS.map(({ icon: Icon, label, op }) => (
            // What is disabled gets no pointer, and so could not tell why.
            <span
              key={op}
              title={canDistribute ? `Distribute ${op}ly` : 'Select at least three elements to distribute'}
            >
              <Button
                aria-label={`Distribute selected elements ${op}ly`}
                className="w-full"
                disabled={!canDistribute}
                size="sm"
                variant="outline"
                onClick={() => {
                  mark(`distribute-${op}`)
                  editor.distributeShapes(ids, op)
                }}
              >
                <Icon aria-hidden />
                {label}
              </Button>
            </span>
          ))}
        </PanelGrid>
      </PanelSection>
      <PanelSection title="Position">
        <PanelGrid>
          <MixedValue ids={ids} kind="x" mark={mark} name="X" prefix="X position" verb="move" />
          <MixedValue ids={ids} kind="y" mark={mark} name="Y" prefix="Y position" verb="move" />
        </PanelGrid>
      </PanelSection>
      <PanelSection title="Rotation">
        <PanelGrid>
          <MixedValue ids={ids} kind="rotation" mark={mark} name="↻" prefix="rotation" verb="rotate" />
          <TransformButtons
            labels={{
              flipHorizontal: 'Flip selected elements horizontally',
              flipVertical: 'Flip selected elements vertically',
              rotate: 'Rotate selected elements 90°',
              transforms: 'Transform selected elements',
            }}
            onFlip={direction => {
              mark(`flip-${direction}`)
              editor.flipShapes(ids, direction)
            }}
            onRotate={() => {
              mark('rotate-90')
              // The editor counts in radians, so this is a quarter turn added to whatever rotation
              // each shape has.
              editor.rotateShapesBy(ids, Math.PI / 2)
            }}
          />
        </PanelGrid>
      </PanelSection>
    </>
  )
}

/** Each shape has its own value, so there is none to show, but all of them can be changed alike. */
function MixedValue({
  ids,
  kind,
  mark,
  name,
  prefix,
  verb,
}: {
  ids: TLShapeId[]
  kind: 'rotation' | 'x' | 'y'
  mark: (action: string) => void
  name: string
  prefix: string
  verb: string
}) {
  const editor = useEditor()
  // Takes a difference, not a target: degrees for rotation, canvas units for x and y. The field
  // for one axis passes 0 for the other, so that axis stays put.
  const apply = (delta: number) => {
    // A pointer move that adds nothing must not place a mark either.
    if (delta === 0) return
    mark(`adjust-${kind}`)
    // A delta of 90 becomes π/2 here.
    if (kind === 'rotation') editor.rotateShapesBy(ids, (delta * Math.PI) / 180)
    else editor.nudgeShapes(ids, { x: kind === 'x' ? delta : 0, y: kind === 'y' ? delta : 0 })
  }
  // The object returned by onStart lives as long as the drag and remembers how much of it has
  // already reached the shapes.
  const drag = useDrag<{ applied: number }>({
    onMove: (event, { dx, start }) => {
      event.preventDefault()
      // `dx` is taken as the distance from the start of the drag, so only the part not yet applied
      // is sent on. With a step of 1, a dx of 5 and then 8 applies 5 and then 3. If a modifier
      // raises the step to 10 at dx 8, the total becomes 80 and the missing 72 follow, so the new
      // step counts for the whole drag.
      const total = dx * scrubStepForModifiers(event)
      apply(total - start.applied)
      // Without this the next move would apply the earlier distance a second time.
      start.applied = total
    },
    onStart: event => {
      event.preventDefault()
      return { applied: 0 }
    },
  })
  return (
    <div className="canvas-scrubber">
      <button
        type="button"
        aria-label={`Adjust selected elements ${prefix}`}
        className="canvas-scrubber__handle focus-ring"
        title={`Drag left or right to ${verb} the selection`}
        onKeyDown={event => {
          // Any other key finds undefined and returns before preventDefault, so Tab and the rest
          // keep their usual effect.
          const direction = { ArrowLeft: -1, ArrowRight: 1 }[event.key]
          if (!direction) return
          event.preventDefault()
          // A key press stands alone: with a step of 1, ArrowLeft applies -1 straight away, with
          // no running total.
          apply(direction * scrubStepForModifiers(event))
        }}
        {...drag}
      >
        {name}
      </button>
      <strong className="px-2 font-medium">Mixed</strong>
    </div>
  )
}
