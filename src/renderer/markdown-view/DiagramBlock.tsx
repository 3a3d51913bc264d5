import { Maximize2Icon } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useIsCodeFenceIncomplete } from 'streamdown'
import { Button } from '../controls/button.tsx'
import { Dialog, DialogContent, DialogTitle, DialogTrigger } from '../controls/dialog.tsx'
import { CodeBlock, CopyCodeButton } from './CodeBlock.tsx'
import { drawDiagram, knownDiagram } from './draw-diagram.ts'

/** A diagram that is drawn from its source. Until it can be, and where it can't, the source stands there. */
export function DiagramBlock({ source }: { source: string }) {
  const isIncomplete = useIsCodeFenceIncomplete()
  const [svg, setSvg] = useState(() => knownDiagram(source))
  useEffect(() => {
    if (isIncomplete) return
    let isCurrent = true
    drawDiagram(source).then(
      drawing => isCurrent && setSvg(drawing),
      () => isCurrent && setSvg(undefined),
    )
    return () => {
      isCurrent = false
    }
  }, [isIncomplete, source])

  if (svg === undefined) return <CodeBlock code={source} language="mermaid" />
  // biome-ignore lint/security/noDangerouslySetInnerHtml: the kit cleans what it draws
  const drawing = <div className="chat-diagram" dangerouslySetInnerHTML={{ __html: svg }} />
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
