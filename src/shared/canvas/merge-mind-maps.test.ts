/*
 * Writes mind maps as short lines of text, so that a merge can be read as three lines in and one
 * line out. `read` turns such a line into a tree, and `write` turns the merged tree back for the
 * comparison. The order of siblings is therefore checked along with their texts and places.
 */
import { expect, test } from 'vitest'
import { mergeMindMaps } from './merge-mind-maps.ts'
import { type MindMapNode, mindMapTreeOf, withKnownIds } from './mind-map-tree.ts'

/** "plan(costs(rent food) dates)": each topic has its text as its ID, or another one behind a colon. */
function read(text: string): { nodeData: MindMapNode } {
  const root: MindMapNode = { children: [], id: '', topic: '' }
  // The last entry is the topic whose children are being read. An opening bracket enters the child
  // added last, and a closing one returns to its parent. The outermost entry only holds the root.
  const open = [root]
  for (const [part] of text.matchAll(/[^\s()]+|[()]/g)) {
    const { children } = open.at(-1)!
    const [id, topic = part] = part.split(':') as [string, string?]
    if (part === '(') open.push(children.at(-1)!)
    else if (part === ')') open.pop()
    else children.push({ children: [], id, topic })
  }
  return { nodeData: root.children[0]! }
}
/**
 * Undoes `read`: the ID stands alone where the text is the same, so `rent:Flat` shows a changed
 * text at once.
 */
const write = ({ children, id, topic }: MindMapNode): string =>
  (id === topic ? id : `${id}:${topic}`) + (children.length > 0 ? `(${children.map(write).join(' ')})` : '')

const base = 'plan(costs(rent food) dates)'

// Each row has its name, mine, theirs and the result, all starting from `base`. Where they delete
// the branch `costs`, `food` goes with it because mine left it unchanged. `rent` was changed to
// `Flat`, so it stays and moves up to `plan`, the nearest topic that is left.
test.each([
  [
    'both texts',
    'plan(costs(rent:Flat food) dates)',
    'plan:Trip(costs(rent food) dates)',
    'plan:Trip(costs(rent:Flat food) dates)',
  ],
  [
    'mine of the same topic',
    'plan(costs:Mine(rent food) dates)',
    'plan(costs:Theirs(rent food) dates)',
    'plan(costs:Mine(rent food) dates)',
  ],
  [
    'what either adds',
    'plan(costs(rent food) dates mine)',
    'plan(theirs costs(rent tram food) dates)',
    'plan(theirs costs(rent tram food) dates mine)',
  ],
  [
    'a text in a branch that they move',
    'plan(costs(rent:Flat food) dates)',
    'plan(dates(costs(rent food)))',
    'plan(dates(costs(rent:Flat food)))',
  ],
  [
    'a text in a branch that they delete',
    'plan(costs(rent:Flat food) dates)',
    'plan(dates)',
    'plan(dates rent:Flat)',
  ],
  ['that I have deleted one', 'plan(dates)', 'plan(costs(rent food:Meals) dates)', 'plan(dates)'],
  [
    'their order',
    'plan(costs(rent:Flat food) dates)',
    'plan(dates costs(food rent))',
    'plan(dates costs(food rent:Flat))',
  ],
  [
    'two branches that went into each other',
    'plan(costs(rent food dates))',
    'plan(dates(costs(rent food)))',
    'plan(dates(costs(rent food)))',
  ],
  ['their new root', 'plan(costs(rent:Flat food) dates)', 'new(plan(dates))', 'new(plan(dates rent:Flat))'],
])('two changes of a map keep %s', (_what, mine, theirs, merged) => {
  const versions = { base: read(base), mine: read(mine), theirs: read(theirs) }
  expect(write(mindMapTreeOf(mergeMindMaps(versions))!)).toBe(merged)
})

test('topics that an agent sends without their IDs are known by their texts', () => {
  const known = read('plan:Trip(costs:Costs(rent:Rent) dates:Dates)').nodeData
  const sent = read('1:Journey(2:Dates 3:Costs(4:Rent 5:Food))').nodeData
  // `Dates`, `Costs` and `Rent` get their known IDs back although their order has changed. The
  // root keeps `plan` under its new text, and `Food`, which has no known counterpart, keeps the 5
  // it was sent with.
  expect(write(withKnownIds(sent, known))).toBe('plan:Journey(dates:Dates costs:Costs(rent:Rent 5:Food))')
})
