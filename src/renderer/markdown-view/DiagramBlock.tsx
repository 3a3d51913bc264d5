/*
 * Shows a mermaid source as code or as an SVG, depending on whether the `svg` state is filled. The
 * effect fills it through `drawDiagram` once the fence is closed and the drawing is wanted; a
 * failed drawing empties it, which brings the code block back.
 */
import { Maximize2Icon } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useIsCodeFenceIncomplete } from 'streamdown'
import { Button } from '../controls/button.tsx'
import { Dialog, DialogContent, DialogTitle, DialogTrigger } from '../controls/dialog.tsx'
import { CodeBlock, CopyCodeButton } from './CodeBlock.tsx'
import { diagramName, drawDiagram, knownDiagram, mayLoadPictures } from './draw-diagram.ts'

/** A diagram that is drawn from its source. Until it can be, and where it can't, the source stands there. */
export function DiagramBlock({ source }: { source: string }) {
  const isIncomplete = useIsCodeFenceIncomplete()
  // A drawing that is already known shows on the first render, without a flash of source.
  const [svg, setSvg] = useState(() => knownDiagram(source))
  const [isWanted, setWanted] = useState(() => svg !== undefined || !mayLoadPictures(source))
  useEffect(() => {
    // A fence that is still being written holds only part of the diagram.
    if (isIncomplete || !isWanted) return
    // Each run has its own flag. When the source changes or the block goes away, cleanup lowers
    // it, so a slow drawing of an older source can't replace a newer one.
    let isCurrent = true
    drawDiagram(source).then(
      drawing => isCurrent && setSvg(drawing),
      () => isCurrent && setSvg(undefined),
    )
    return () => {
      isCurrent = false
    }
  }, [isIncomplete, isWanted, source])

  if (svg === undefined) {
    return (
      <>
        <CodeBlock code={source} language="mermaid" />
        {!isWanted && !isIncomplete && (
          <p className="flex items-center gap-2 text-muted-foreground text-xs">
            This diagram may load pictures from the web.
            <Button size="sm" variant="outline" onClick={() => setWanted(true)}>
              Draw it
            </Button>
          </p>
        )}
      </>
    )
  }
  // One element, placed both in the text and in the dialog; React mounts each place separately.
  const drawing = (
    <div
      aria-label={diagramName(source)}
      className="chat-diagram"
      // biome-ignore lint/security/noDangerouslySetInnerHtml: the kit cleans what it draws
      dangerouslySetInnerHTML={{ __html: svg }}
      role="img"
    />
  )
  return (
    <figure className="chat-code" dir="ltr">
      <figcaption>
        <span className="flex-1">diagram</span>
        <CopyCodeButton code={source} />
        <Dialog>
          <DialogTrigger asChild>
            <Button aria-label="View full screen" size="icon-xs" title="View full screen" variant="ghost">
              <Maximize2Icon />
            </Button>
          </DialogTrigger>
          <DialogContent aria-describedby={undefined} className="h-full max-w-none">
            <DialogTitle>Diagram</DialogTitle>
            {drawing}
          </DialogContent>
        </Dialog>
      </figcaption>
      {drawing}
    </figure>
  )
}
