/*
 * Wraps a picture or a video in a frame that holds its hover tools, its corner handles, its
 * caption and its expanded view. The frame owns the state of all of these, and tells its child the
 * width to draw at. A pull changes only local state until the pointer is let go; then one update
 * goes to the document. Caption and alignment are written through the same `update`, and the
 * keyboard goes back to the text after pointer actions.
 */
import { closeHistory } from 'prosemirror-history'
import { NodeSelection, Selection, TextSelection } from 'prosemirror-state'
import { type PointerEvent, type ReactNode, useLayoutEffect, useRef, useState } from 'react'
import { blockMenuActive } from '../active-block.ts'
import { blockPosition } from '../block-index.ts'
import type { PartialDocumentBlock } from '../document-schema.ts'
import { dragBlock } from '../dragged-block.ts'
import { focusText } from '../focus-text.ts'
import { useDocumentEditor } from '../use-document-editor.ts'
import { ExpandedMedia } from './ExpandedMedia.tsx'
import { MediaCaption, MediaCaptionEditor } from './MediaCaption.tsx'
import { MediaToolbar } from './MediaToolbar.tsx'
import type { MediaBlock } from './MediaView.tsx'
import { canDownload, downloadMedia } from './media-download.ts'
import { pulledWidth, type WidthPull } from './media-width.ts'

const CORNERS = ['top-left', 'top-right', 'bottom-left', 'bottom-right'] as const
/** Below this the tools don't fit. */
const FULL_TOOLS_WIDTH = 260
/** The tools would lie over all of it, and no click would find the picture. */
const SMALL_SIZE = 72

interface MediaFrameProps {
  address: string | undefined
  block: MediaBlock
  /** Draws the picture or the video, knowing what width the frame has been given. */
  children: (width: number | undefined) => ReactNode
}

/** A picture or a video with its tools, its caption and the corners that one pulls. */
export function MediaFrame({ address, block, children }: MediaFrameProps) {
  const editor = useDocumentEditor()
  const { caption, name, previewWidth, textAlignment = 'left', url } = block.props
  const kind = block.type
  const isEditable = editor.isEditable
  const wrapper = useRef<HTMLDivElement>(null)
  const [isHovered, setHovered] = useState(false)
  const [isEditingCaption, setEditingCaption] = useState(false)
  const [isExpanded, setExpanded] = useState(false)
  const [isMenuOpen, setMenuOpen] = useState(false)
  // Set only during a pull: the values from its start, which stay fixed, and the current `width`.
  const [pull, setPull] = useState<WidthPull & { startX: number; width: number }>()
  const measured = useMeasuredSize(wrapper, isHovered)
  // The shorter side counts: 300 by 60 is small, as 60 is below 72. What hasn't been measured
  // isn't small.
  const isSmall = measured !== undefined && Math.min(measured.height, measured.width) < SMALL_SIZE
  // The pulled width goes before the stored one. With neither, the frame fits its content.
  const width = pull?.width ?? previewWidth

  // The block may have been deleted while its tools were open, hence the check. `closeHistory`
  // starts a new undo step, so that undoing this doesn't take back the typing before it.
  const update = (props: Record<string, unknown>) => {
    if (!editor.getBlock(block.id)) return
    editor.transact(transaction => {
      closeHistory(transaction)
      editor.updateBlock(block.id, { props } as PartialDocumentBlock)
    })
  }

  /** What was done with the pointer is taken back by keyboard, also by who came here from a list. */
  const updateByPointer = (props: Record<string, unknown>) => {
    update(props)
    focusText(editor)
  }

  const startPull = (event: PointerEvent<HTMLButtonElement>, side: 'left' | 'right') => {
    const frame = wrapper.current
    if (!frame || event.button !== 0) return
    event.preventDefault()
    event.stopPropagation()
    // From here the handle gets the moves even when the pointer has left it. Losing the capture,
    // by letting go or otherwise, is what calls `endPull`.
    event.currentTarget.setPointerCapture(event.pointerId)
    const startWidth = frame.offsetWidth
    // The picture may not outgrow the narrower of the two. One that is missing or has no width
    // counts as infinite and so sets no limit: 720 and 680 give 680, 720 and nothing give 720.
    const room = [editor.domElement?.firstElementChild, frame.closest('.bn-block-content')]
    // `scale` is the width on the screen over the laid-out width, as the pointer moves in screen
    // pixels: 600 over 400 under a transform gives 1.5. A frame without width would give no
    // number, and takes 1.
    setPull({
      isCentred: textAlignment === 'center',
      maxWidth: Math.min(...room.map(element => element?.clientWidth || Number.POSITIVE_INFINITY)),
      scale: frame.getBoundingClientRect().width / startWidth || 1,
      side,
      startWidth,
      startX: event.clientX,
      width: startWidth,
    })
  }
  // A press that leaves the width as it was writes nothing, and so makes no undo step.
  const endPull = () => {
    if (pull && pull.width !== pull.startWidth) updateByPointer({ previewWidth: pull.width })
    setPull(undefined)
  }

  // Turns a selected node into a text cursor near it. This is kept out of the history, so that
  // undo goes back to real edits.
  const closeCaption = () => {
    setEditingCaption(false)
    const { doc, selection } = editor.prosemirrorState
    if (selection instanceof NodeSelection) {
      const place = TextSelection.near(doc.resolve(selection.from))
      editor.transact(transaction => {
        transaction.setSelection(place).setMeta('addToHistory', false)
      })
    }
    editor.getExtension(blockMenuActive)?.setActiveBlock()
  }

  /** What is typed next stands below. The double click that has led here may have selected words there. */
  const goOnBelow = () => {
    editor.transact(transaction => {
      // Looked up in the transaction's own document, since saving the caption may just have
      // changed it. If the block is gone, the selection stays.
      const position = blockPosition(transaction.doc, block.id)
      if (position === undefined) return
      // Just past the block: one at 10 with size 6 ends at 16. `Selection.near` looks forward from
      // there first and then back, so a last block still gets a selection.
      const end = position + transaction.doc.nodeAt(position)!.nodeSize
      const place = Selection.near(transaction.doc.resolve(end))
      transaction.setSelection(place).setMeta('addToHistory', false)
    })
    focusText(editor)
  }

  // A pull counts even when the pointer has left the frame. The handles would otherwise be removed
  // halfway, and the capture with them.
  const isActive = isHovered || pull !== undefined
  return (
    <figure
      className="bn-file-block-content-wrapper"
      style={{ width: width === undefined ? 'fit-content' : width }}
      onMouseEnter={() => setHovered(isEditable)}
      onMouseLeave={() => setHovered(false)}
    >
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the handle beside the block moves it by keyboard, too */}
      <div
        ref={wrapper}
        className="bn-visual-media-wrapper"
        data-block-draggable={kind === 'image' || undefined}
        data-media-small={isSmall || undefined}
        data-media-resize-active={(isEditable && isActive) || undefined}
        draggable={kind === 'image' && isEditable && !pull}
        onDragStart={event => {
          // A drag that starts on a tool or a handle must not carry the block away.
          if (event.target instanceof Element && event.target.closest('button')) event.preventDefault()
          else dragBlock(editor, event, block.id)
        }}
      >
        {children(width)}
        {isEditable && !pull && (isHovered || isEditingCaption || isMenuOpen) && (
          <MediaToolbar
            alignment={textAlignment}
            isCompact={(width ?? measured?.width ?? FULL_TOOLS_WIDTH) < FULL_TOOLS_WIDTH}
            isMenuOpen={isMenuOpen}
            isPinned={isEditingCaption || isMenuOpen}
            kind={kind}
            onAlign={side => updateByPointer({ textAlignment: side })}
            onDownload={canDownload(url) ? () => void downloadMedia(editor, { kind, name, url }) : undefined}
            onEditCaption={() => setEditingCaption(true)}
            onExpand={() => setExpanded(true)}
            onMenuOpenChange={setMenuOpen}
          />
        )}
        {isExpanded && address !== undefined && (
          <ExpandedMedia address={address} kind={kind} name={name} onClose={() => setExpanded(false)} />
        )}
        {isEditable &&
          isActive &&
          measured &&
          CORNERS.filter(corner => !isSmall || corner === 'bottom-right').map(corner => (
            <button
              key={corner}
              aria-label={`Adjust media width ${corner}`}
              className="bn-resize-handle document-media-corner-resize-handle"
              contentEditable={false}
              data-resize-corner={corner}
              tabIndex={-1}
              type="button"
              onLostPointerCapture={endPull}
              onPointerDown={event => startPull(event, corner.endsWith('left') ? 'left' : 'right')}
              onPointerMove={event => {
                // Reckoned from the start of the pull each time, not from the last width, so that
                // rounding and limits don't add up over many moves.
                if (pull) setPull({ ...pull, width: pulledWidth(pull, event.clientX - pull.startX) })
              }}
            />
          ))}
      </div>
      {isEditingCaption ? (
        <MediaCaptionEditor
          caption={caption}
          kind={kind === 'image' ? 'Image' : 'Video'}
          onClose={() => setEditingCaption(false)}
          onLeave={goOnBelow}
          onSave={text => {
            // Text left as it was makes no undo step.
            if (text !== caption) update({ caption: text })
            closeCaption()
          }}
        />
      ) : (
        <MediaCaption caption={caption} onEdit={isEditable ? () => setEditingCaption(true) : undefined} />
      )}
    </figure>
  )
}

/** As it is laid out; only while somebody looks for the tools. */
function useMeasuredSize(
  element: React.RefObject<HTMLElement | null>,
  isWanted: boolean,
): { height: number; width: number } | undefined {
  const [size, setSize] = useState<{ height: number; width: number }>()
  // Measures before the browser paints, so the handles don't show up a frame late, and then
  // follows each change in size. The last size is kept once it is no longer wanted.
  useLayoutEffect(() => {
    const measured = element.current
    if (!isWanted || !measured) return
    const measure = () => setSize({ height: measured.offsetHeight, width: measured.offsetWidth })
    measure()
    const observer = new ResizeObserver(measure)
    observer.observe(measured)
    return () => observer.disconnect()
  }, [element, isWanted])
  return size
}
