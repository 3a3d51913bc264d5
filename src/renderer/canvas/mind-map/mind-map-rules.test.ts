/*
 * Checks the lengths and lines of a mind map against worked numbers: the paths of branches, the
 * frame around the topics and the size of a picture. One test goes through the kit itself, to see
 * that a line of this form reaches the page.
 */
import MindElixir from 'mind-elixir'
import { expect, test } from 'vitest'
import { mainBranchPath, subBranchPath } from './branches.ts'
import { fittedFrame } from './frame-fit.ts'
import { createMindMapKit } from './mind-map-kit.ts'
import { fitTopicImage } from './topic-image.ts'

const parent = { pH: 40, pL: 0, pT: 100, pW: 200 }

// The start lies at 200 - 52 + 15 = 163 and 100 + 40 / 2 = 120, the end at 300 + 52 = 352. Middles
// 8 apart still get a straight line, 9 apart a curve.
test.each([
  ['straight to a topic nearly beside it', 'rhs', { cL: 300, cT: 108 }, 'M 163 120 L 352 128'],
  ['in a curve to one further down', 'rhs', { cL: 300, cT: 109 }, 'M 163 120 C 215 120 300 129 352 129'],
  ['in a curve to the left', 'lhs', { cL: -300, cT: 0 }, 'M 37 120 C -15 120 -200 20 -252 20'],
])('a branch goes %s', (_way, direction, child, path) => {
  expect(subBranchPath({ ...parent, ...child, cH: 40, cW: 100, direction }, 52)).toBe(path)
})

test('a branch of the root begins beside it', () => {
  const boxes = { ...parent, cH: 40, cL: 300, cT: 100, cW: 100, direction: 'rhs' }
  expect(mainBranchPath(boxes, 52)).toBe('M 215 120 L 300 120')
})

test('the kit draws these lines, whatever theme it gets', () => {
  const kit = createMindMapKit(document.body.appendChild(document.createElement('div')))
  const nodeData = { id: 'root', topic: 'Plan', children: [{ id: 'costs', topic: 'Costs' }] }
  kit.init({ nodeData, theme: MindElixir.DARK_THEME })
  // Where nothing is laid out, both topics are at the same height.
  expect(kit.nodes.querySelector('.lines path')?.getAttribute('d')).toMatch(/^M [\d.]+ 0 L [\d.]+ 0$/)
})

// A margin of 32 on both sides makes 1064 of 1000. A map 100 wide sits in the middle of 640, so
// its origin is (100 - 640) / 2 = -270.
test.each([
  [
    'keeps 32 around large maps',
    { h: 500, w: 1000, x: 10, y: 32 },
    { h: 564, origin: { x: -22, y: 0 }, w: 1064 },
  ],
  [
    'is never smaller than 640 by 420',
    { h: 20, w: 100, x: 0, y: 0 },
    { h: 420, origin: { x: -270, y: -200 }, w: 640 },
  ],
  ['stays for half a pixel', { h: 500.4, w: 1000.4, x: 32, y: 32 }, undefined],
])('the frame %s', (_rule, content, fitted) => {
  expect(fittedFrame(content, { h: 564, w: 1064 })).toEqual(fitted)
})

// 800 by 600 shrinks to a fifth, a small picture is not enlarged, and a height that would shrink
// to 0.04 stays 1.
test.each([
  [
    { height: 600, width: 800 },
    { height: 120, width: 160 },
  ],
  [
    { height: 50, width: 100 },
    { height: 50, width: 100 },
  ],
  [
    { height: 1, width: 4000 },
    { height: 1, width: 160 },
  ],
])('a picture of %o becomes %o', (natural, fitted) => {
  expect(fitTopicImage(natural)).toEqual(fitted)
})
