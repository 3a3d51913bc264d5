import { useVirtualizer } from '@tanstack/react-virtual'
import { ChevronRightIcon, XIcon } from 'lucide-react'
import { useCallback, useEffect, useEffectEvent, useMemo, useRef, useState } from 'react'
import { type TLShapeId, useEditor, useValue } from 'tldraw'
import { disposeAll } from '../../../shared/disposers.ts'
import { Button } from '../../controls/button.tsx'
import { CanvasPanelHeader } from '../controls.tsx'
import { useCoveredEdge } from '../covered-edges.ts'
import { passWheelOn } from '../wheel-passthrough.ts'
import { LayerRow } from './LayerRow.tsx'
import { layerRows } from './layer-rows.ts'
import { useLayerDrag } from './use-layer-drag.ts'
import { useLayerKeys } from './use-layer-keys.ts'

const ROW_HEIGHT = 40

/** The shapes of the page as they lie on each other. Only the rows in view are drawn: there may be thousands. */
export function CanvasLayersPanel({ onClose }: { onClose: () => void }) {
  const editor = useEditor()
  const coverEdge = useCoveredEdge('left')
  const [collapsed, setCollapsed] = useState<ReadonlySet<TLShapeId>>(new Set())
  const [isOpen, setIsOpen] = useState(true)
  const places = useValue('layers', () => layerRows(editor, editor.getCurrentPageId(), collapsed), [
    editor,
    collapsed,
  ])
  const rows = useMemo(() => (isOpen ? places : []), [isOpen, places])
  const list = useRef<HTMLDivElement>(null)
  const ref = useCallback(
    (panel: HTMLElement) => {
      const isAllShown = () => !list.current || list.current.scrollHeight <= list.current.clientHeight
      const stops = [coverEdge(panel), passWheelOn(editor, panel, isAllShown)]
      return () => disposeAll(stops)
    },
    [coverEdge, editor],
  )
  const virtual = useVirtualizer({
    count: rows.length,
    estimateSize: () => ROW_HEIGHT,
    getItemKey: index => rows[index]!.id,
    getScrollElement: () => list.current,
    overscan: 6,
  })
  const selectedId = useValue('selected layer', () => editor.getOnlySelectedShapeId(), [editor])
  const reveal = useEffectEvent((id: TLShapeId) => {
    const index = rows.findIndex(row => row.id === id)
    if (index >= 0) virtual.scrollToIndex(index)
  })
  useEffect(() => {
    // Whoever has pressed something on the canvas looks for it here.
    if (selectedId) reveal(selectedId)
  }, [selectedId])
  const { drag, hasDragged, startDrag } = useLayerDrag(editor)
  const target = drag?.target

  const toggle = (id: TLShapeId) =>
    setCollapsed(before => {
      const after = new Set(before)
      if (!after.delete(id)) after.add(id)
      return after
    })
  const { tabStopId, treeProps } = useLayerKeys({
    editor,
    list,
    onToggle: toggle,
    reveal: index => virtual.scrollToIndex(index),
    rows,
  })
  const markOf = (id: TLShapeId) => {
    if (!target || target.kind === 'append' || target.shapeId !== id) return undefined
    return target.kind === 'inside' ? 'inside' : target.indicatorPosition
  }
  return (
    <section ref={ref} aria-label="Layers" className="canvas-layers">
      <CanvasPanelHeader
        trailing={
          <Button
            aria-label="Close layers panel"
            size="icon-sm"
            title="Close"
            variant="ghost"
            onClick={onClose}
          >
            <XIcon aria-hidden />
          </Button>
        }
      >
        Layers
      </CanvasPanelHeader>
      {places.length === 0 ? (
        <p className="px-3 text-muted-foreground text-sm">No layers yet</p>
      ) : (
        <>
          <button
            type="button"
            aria-expanded={isOpen}
            aria-label={`${isOpen ? '折叠' : '展开'} Project`}
            className="canvas-layers__section"
            onClick={() => setIsOpen(!isOpen)}
          >
            <ChevronRightIcon aria-hidden className={isOpen ? 'rotate-90' : undefined} size={14} />
            Project
          </button>
          <div ref={list} className="canvas-layers__list">
            <div
              role="tree"
              aria-label="Layers"
              style={{ height: virtual.getTotalSize(), position: 'relative' }}
              {...treeProps}
            >
              {virtual.getVirtualItems().map(({ index, key, size, start }) => {
                const row = rows[index]!
                return (
                  <LayerRow
                    key={key}
                    {...row}
                    dropMark={markOf(row.id)}
                    isDragged={drag?.id === row.id}
                    isTabStop={row.id === tabStopId}
                    style={{ height: size, position: 'absolute', top: start, width: '100%' }}
                    wasDragged={() => hasDragged.current}
                    onPress={startDrag}
                    onToggle={toggle}
                  />
                )
              })}
            </div>
          </div>
        </>
      )}
    </section>
  )
}
