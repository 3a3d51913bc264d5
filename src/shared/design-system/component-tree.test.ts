/*
 * Covers both directions of component trees: reading one out of an agent's answer, and writing one
 * as source text. The parsing tests check which part of an answer is taken, what gets normalized
 * and where the limits lie, with a value on each side of several of them. Refused input has to
 * give undefined and not an exception. The source tests compare the markup literally, so a change
 * of spacing or quoting shows up here.
 */
import { describe, expect, test } from 'vitest'
import { COMPONENT_FAMILIES } from './component-families.ts'
import { componentNodeToSource, exportComponentSource } from './component-source.ts'
import {
  type ComponentNode,
  type ComponentTree,
  parseComponentTree,
  serializeComponentTree,
} from './component-tree.ts'

const button = { type: 'Button' } as const
/**
 * The sentences on both sides keep the answer as a whole from being JSON. With the tag `jsonc`
 * only `json` is stripped, the leftover `c` breaks the fenced candidate, and the tree is found by
 * its braces instead.
 */
const fenced = (content: unknown, tag = 'json') =>
  `Here it is:\n\`\`\`${tag}\n${JSON.stringify(content)}\n\`\`\`\nEnjoy.`
/**
 * The root has depth 0, so `nested(12)` puts the button at depth 12, the deepest one allowed, and
 * `nested(13)` goes one too far.
 */
const nested = (depth: number): object =>
  depth === 0 ? button : { type: 'Card', children: [nested(depth - 1)] }
/**
 * The parent counts too: 119 children make 120 nodes, exactly the limit. Each string becomes a
 * Text node and counts like any other.
 */
const withChildren = (count: number) => ({ type: 'Card', children: Array(count).fill('Hi') })

describe('a tree is found', () => {
  test.each<[string, unknown, object]>([
    ['in a fence after a sentence', fenced(button), button],
    ['in a fence with another tag', fenced(button, 'jsonc'), button],
    ['as the braces of an answer', `Sure: ${JSON.stringify({ tree: button })} and more`, button],
    ['behind a fenced list', `\`\`\`[1]\`\`\`${JSON.stringify(button)}`, button],
    ['under "root" before "tree"', { root: button, tree: { type: 'Card' } }, button],
    ['where "root" is a text', { root: 'Button', type: 'Card' }, { type: 'Card' }],
  ])('%s', (_, input, root) => {
    expect(parseComponentTree(input)).toEqual({ root, version: 1 })
  })

  test('up to its limits, and stands the way there and back', () => {
    // Each child shows one normalization: a string turns into a Text node, a long id is cut to 80
    // characters, empty props and unknown fields vanish, and an id that isn't a string is dropped.
    // `style2` and the inner `onClick` stay because forbidden names are matched whole and on the
    // top level of props only.
    const tree = parseComponentTree({
      children: [
        'Total',
        { type: 'Badge', id: 'x'.repeat(100), props: {}, text: '', other: 1 },
        { type: 'Text', id: 5 },
      ],
      props: { open: true, style2: { onClick: null } },
      type: 'Card',
    })!
    expect(tree.root).toEqual({
      children: [
        { text: 'Total', type: 'Text' },
        { id: 'x'.repeat(80), text: '', type: 'Badge' },
        { type: 'Text' },
      ],
      props: { open: true, style2: { onClick: null } },
      type: 'Card',
    })
    expect(parseComponentTree(serializeComponentTree(tree))).toEqual(tree)
    for (const atLimit of [withChildren(119), nested(12), { ...button, text: 'x'.repeat(4000) }]) {
      expect(parseComponentTree(fenced(atLimit))).toBeDefined()
    }
  })
})

test('one bad node, and there is no tree at all', () => {
  // About 100,000 characters, so the length check lets it pass. The cap of 100 on the depth of
  // values ends the recursion long before the stack could run out.
  const deep = `{"type":"Button","props":{"a":${'['.repeat(50_000)}${']'.repeat(50_000)}}}`
  // Each input breaks one rule. Names are refused by the prefix `on`, so even `one` fails. Null
  // doesn't count as an absent field; only undefined does. The padded button is a valid tree, but
  // its length is measured before trimming. The last input is an open fence that a backtracking
  // pattern would be slow to reject.
  const refused: unknown[] = [
    withChildren(120),
    nested(13),
    { type: 'button' },
    { type: 'constructor' },
    [button],
    {},
    ...['onClick', 'on', 'one', 'style', 'ref'].map(name => ({ ...button, props: { [name]: 1 } })),
    ...['text', 'props', 'children'].map(field => ({ ...button, [field]: null })),
    { ...button, props: [] },
    { ...button, children: [1] },
    { ...button, text: 'x'.repeat(4001) },
    { ...button, props: { go: () => 1 } },
    { ...button, props: { gone: undefined } },
    deep,
    `${JSON.stringify(button)}${' '.repeat(200_000)}`,
    // The fence holds a tree, so what stands behind it isn't looked at.
    `${fenced({ type: 'Nothing' })}${JSON.stringify(button)}`,
    `\`\`\`${' '.repeat(190_000)}x`,
  ]
  // Soft expectations let the remaining inputs run after a failure, and the cut label keeps huge
  // inputs out of the report.
  for (const input of refused)
    expect.soft(parseComponentTree(input), String(input).slice(0, 80)).toBeUndefined()
})

test('the kit has 186 controls', () => {
  // The Set counts a name listed in two families once. The number has to be changed along with the
  // kit.
  expect(new Set(Object.values(COMPONENT_FAMILIES).flat()).size).toBe(186)
})

test('a tree is written as source text', () => {
  const tree: ComponentTree = {
    root: {
      type: 'Card',
      props: { className: 'w-64' },
      children: [
        {
          type: 'CardContent',
          children: [
            { type: 'Text', text: 'Total' },
            { type: 'Button', props: { variant: 'outline', disabled: true }, text: 'Pay' },
          ],
        },
      ],
    },
    version: 1,
  }
  // Imports name just the controls in use, and Text becomes a span without an import. Children go
  // one space deeper than their parent, while a node's own text starts at the margin.
  expect(exportComponentSource(tree)).toBe(
    `import { Button } from "@/components/ui/button";
import { Card, CardContent } from "@/components/ui/card";

export function GeneratedComponent() {
  return (
    <Card className="w-64">
     <CardContent>
      <span>{"Total"}</span>
      <Button variant="outline" disabled>
{"Pay"}
      </Button>
     </CardContent>
    </Card>
  );
}`,
  )
  // Without the `m` flag `^` matches only the very start, so this also proves that neither an
  // import nor a blank line comes first.
  expect(exportComponentSource({ root: { type: 'Text', props: { text: 'Hi' } }, version: 1 })).toMatch(
    /^export function[\s\S]*<span>\{"Hi"\}<\/span>/,
  )
})

// Only `true` shrinks to a bare name; `false` and null need braces. `text` stays an ordinary
// property here, since it is turned into content for the type Text alone.
test.each<[ComponentNode['props'], string]>([
  [{ a: false, b: null, c: [1, { d: 'e' }] }, '<Input a={false} b={null} c={[1,{"d":"e"}]} />'],
  [{ 'aria-label': 'Name', text: 'kept' }, '<Input aria-label="Name" text="kept" />'],
  // Markup would keep the backslash and take the entity for a character.
  [
    { a: 'say "hi"\n', b: 'R&amp;D', c: 'C:\\' },
    '<Input a={"say \\"hi\\"\\n"} b={"R&amp;D"} c={"C:\\\\"} />',
  ],
  [{ 'x={alert(1)} y': 'z' }, '<Input {...{"x={alert(1)} y": "z"}} />'],
])('properties %j are written as markup that says the same', (props, markup) => {
  expect(componentNodeToSource({ props, type: 'Input' }, 0)).toBe(markup)
})
