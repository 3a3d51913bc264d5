/*
 * Runs the layout edits on small trees that are built once and shared by the tests, which works
 * because an edit never changes its input. `toBe` checks that a refused edit answers the same
 * object, not merely an equal one. Several results also go through `isTerminalLayout`, so that
 * edits can't produce what the shared check rejects.
 */
import { expect, it } from 'vitest'
import { isTerminalLayout, type TerminalLayout, type TerminalPane } from '../../shared/terminal-layout.ts'
import {
  activateTerminalInPane,
  addTerminalToPane,
  allTerminalIds,
  closeTerminal,
  closeTerminalPane,
  findTerminalPane,
  focusTerminalPane,
  paneActiveTerminalId,
  paneTerminalIds,
  resizeTerminalSplit,
  setTerminalTitle,
  singlePaneTerminalLayout,
  splitTerminalPane,
  terminalPaneIds,
} from './layout-edits.ts'

const single = singlePaneTerminalLayout('a')
/**
 * The split's id is made of both panes: splitting `a` to get `b` makes `a|b`, the name by which
 * later tests find it.
 */
const split = (layout: TerminalLayout, from: string, to: string) =>
  splitTerminalPane(layout, from, 'horizontal', { paneId: to, splitId: `${from}|${to}` })
/** a beside b over c */
const three = split(split(single, 'a', 'b'), 'b', 'c')

it('splits a pane in two halves, and the new one is active', () => {
  expect(split(single, 'a', 'b')).toEqual({
    version: 1,
    activePaneId: 'b',
    root: {
      type: 'split',
      id: 'a|b',
      direction: 'horizontal',
      sizes: [50, 50],
      first: single.root,
      second: { type: 'terminal', id: 'b' },
    },
  })
})

it('stops at eight panes, eight tabs a pane and sixteen terminals, and never repeats an id', () => {
  // Seven splits of `a`, which make eight panes with the first.
  const names = 'bcdefgh'.split('')
  const panes = names.reduce((layout, name) => split(layout, 'a', name), single)
  expect(terminalPaneIds(panes.root)).toHaveLength(8)
  expect(split(panes, 'a', 'z')).toBe(panes)
  const add = (layout: TerminalLayout, pane: string, count: number) =>
    Array.from({ length: count }).reduce<TerminalLayout>(
      (layout, _, index) => addTerminalToPane(layout, pane, `${pane}${index}`),
      layout,
    )
  // Nine are asked for, but `a` already holds its own terminal, so seven fit and two are refused.
  // With `b` and `c` that makes ten terminals.
  const fullPane = add(three, 'a', 9)
  expect(paneTerminalIds(findTerminalPane(fullPane.root, 'a') as TerminalPane)).toHaveLength(8)
  // `b` takes six of its seven and reaches sixteen in all. Everything for `c` is then refused,
  // though its pane has room.
  const full = add(add(fullPane, 'b', 7), 'c', 7)
  expect(allTerminalIds(full.root)).toHaveLength(16)
  expect(split(full, 'c', 'z')).toBe(full)
  for (const layout of [panes, fullPane, full]) expect(isTerminalLayout(layout)).toBe(true)
  // Ids are shared by panes, splits and terminals: a terminal can't take a split's id, and a new
  // pane can't have the same id as its new split.
  expect(split(three, 'a', 'b')).toBe(three)
  expect(addTerminalToPane(three, 'a', 'a|b')).toBe(three)
  expect(splitTerminalPane(three, 'a', 'vertical', { paneId: 'z', splitId: 'z' })).toBe(three)
})

// The tabs stand in the order x, y, z. The right neighbour follows a closed active tab, or the
// left one at the end.
it.each([
  ['the active tab', 'y', 'y', 'z'],
  ['the active tab at the end', 'z', 'z', 'y'],
  ['another tab', 'y', 'x', 'y'],
])('shows the right terminal after closing %s', (_, active, closed, next) => {
  const tabs = ['y', 'z'].reduce(
    (layout, id) => addTerminalToPane(layout, 'x', id),
    singlePaneTerminalLayout('x'),
  )
  const closedLayout = closeTerminal(activateTerminalInPane(tabs, 'x', active), 'x', closed)
  expect(closedLayout && paneActiveTerminalId(closedLayout.root as TerminalPane)).toBe(next)
  expect(isTerminalLayout(closedLayout)).toBe(true)
})

it('gives the room of a closed pane to its neighbour, which becomes active in its place', () => {
  // Without `b` its split has one side left, so `c` takes the place of the whole split.
  const closed = closeTerminalPane(focusTerminalPane(three, 'b'), 'b')
  expect(closed).toMatchObject({ activePaneId: 'c', root: { first: { id: 'a' }, second: { id: 'c' } } })
  expect(closeTerminalPane(focusTerminalPane(three, 'a'), 'b')?.activePaneId).toBe('a')
  expect(closeTerminal(single, 'a', 'a')).toBeNull()
  expect(closeTerminalPane(three, 'nobody')).toBe(three)
})

it('stores shares of a split that add up, and refuses what is no size', () => {
  // 1 and 3 are shares of 4, hence 25 and 75.
  expect(resizeTerminalSplit(three, 'a|b', [1, 3]).root).toMatchObject({ sizes: [25, 75] })
  for (const sizes of [
    [0, 50],
    [Number.NaN, 1],
    [Number.POSITIVE_INFINITY, 1],
  ] as [number, number][]) {
    expect(resizeTerminalSplit(three, 'a|b', sizes)).toBe(three)
  }
  expect(resizeTerminalSplit(three, 'a', [1, 1])).toBe(three)
})

it('trims names, keeps them with their terminal and leaves no empty list', () => {
  const named = setTerminalTitle(three, 'b', '  build ')
  expect(named.titles).toEqual({ b: 'build' })
  expect(setTerminalTitle(named, 'b', 'build')).toBe(named)
  // A blank name is refused and doesn't clear the old one.
  expect(setTerminalTitle(named, 'b', '   ')).toBe(named)
  expect(setTerminalTitle(named, 'a|b', 'x')).toBe(named)
  expect(closeTerminal(named, 'b', 'b')).not.toHaveProperty('titles')
})

it('keeps the parts that an edit does not touch', () => {
  const { root } = addTerminalToPane(three, 'a', 'new')
  // `a` lies in `first`, so `second` has to be the same object as before.
  expect((root as { second: unknown }).second).toBe((three.root as { second: unknown }).second)
})
