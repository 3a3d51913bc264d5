/*
 * Lets a component tree be edited as JSON and shows the result beside it. The text is parsed on
 * each render, and when that gives a tree, a renderer loaded on demand draws it. What the renderer
 * reports is written as JSON under the field and is also handed back as the initial interaction
 * state, so a renderer mounted anew after an edit starts from the last report.
 */
import { Suspense, useState } from 'react'
import { parseComponentTree } from '../../shared/design-system/component-tree.ts'
import { onDemand } from '../base/on-demand.ts'
import { Label } from '../controls/label.tsx'
import { Textarea } from '../controls/textarea.tsx'
import { loadComponentTreeRenderer } from '../design-system/index.ts'
import { Section } from './Section.tsx'

/**
 * Made once for the module: created inside the component it would be a new component type on each
 * render, and React would remount the preview.
 */
const ComponentTreeRenderer = onDemand(loadComponentTreeRenderer)

const EXAMPLE = {
  type: 'Card',
  props: { className: 'w-full max-w-sm' },
  children: [
    { type: 'CardHeader', children: [{ type: 'CardTitle', text: 'Newsletter' }] },
    {
      type: 'CardContent',
      props: { className: 'flex flex-col gap-4' },
      children: [
        { type: 'Label', props: { htmlFor: 'email' }, text: 'Email' },
        { type: 'Input', id: 'email', props: { id: 'email', placeholder: 'you@example.com' } },
      ],
    },
    { type: 'CardFooter', children: [{ type: 'Button', text: 'Subscribe' }] },
  ],
}

/** An interface as an agent would build it. Any other can be tried in the field beside it. */
export function TreeSection() {
  const [text, setText] = useState(() => JSON.stringify(EXAMPLE, null, 2))
  const [state, setState] = useState('{}')
  // A falsy result leaves the pane empty until the text gives a tree again.
  const tree = parseComponentTree(text)
  // Keying the renderer by the text discards its internal state on an edit.
  return (
    <Section title="Component trees">
      <div className="grid grid-cols-2 gap-4">
        <div className="flex flex-col gap-2">
          <Label htmlFor="component-tree">Tree</Label>
          <Textarea
            id="component-tree"
            className="h-72 font-mono"
            value={text}
            onChange={event => setText(event.target.value)}
          />
          <output className="truncate text-muted-foreground text-xs">{state}</output>
        </div>
        <div data-testid="component-tree" className="h-80 overflow-hidden rounded-lg border">
          {tree && (
            <Suspense>
              <ComponentTreeRenderer
                key={text}
                initialInteractionState={state}
                tabId=""
                tree={tree}
                workspaceTabs={[]}
                onOutputChange={next => setState(JSON.stringify(next))}
              />
            </Suspense>
          )}
        </div>
      </div>
    </Section>
  )
}
