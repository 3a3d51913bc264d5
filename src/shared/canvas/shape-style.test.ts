/*
 * Pins down how loosely stored style data turns into something that can be drawn. Plain objects
 * stand in for shapes: the first tests put odd values into the meta of frames, pictures and notes,
 * and the last two pass fill props directly to the readers that frames share with geometric
 * shapes. Wrong types are expected to fall back to a default, and numbers out of range to move to
 * the nearest limit. Two tests also go the other way, from a change of fill to what is stored and
 * back.
 */
import { expect, test } from 'vitest'
import {
  gradientStopsChange,
  gradientVector,
  readFillImageAdjustments,
  readGradientStops,
  resolveShapeFill,
} from './fill-model.ts'
import {
  applyFrameFillMeta,
  frameCornerRadiusOf,
  frameFillColor,
  frameFillSpec,
  frameFillTone,
  frameStrokeWidth,
  readImageFilter,
  readImageFilterSettings,
  readNoteTextStyle,
  shadeFrameColor,
} from './shape-style.ts'

/**
 * At 100 by 60 the largest corner radius is 30, half of the shorter side, which the radius cases
 * below rely on.
 */
const frame = (meta: object, w = 100, h = 60) => ({ meta, props: { color: 'blue', h, w } })

test('whatever a frame’s meta holds reads as something that can be drawn', () => {
  expect(frameFillColor(frame({ 'corvana:frameColor': 7 }))).toBe('blue')
  expect(frameFillTone(frame({ 'corvana:frameFillTone': 'Light' }))).toBe('medium')
  // 500 is cut to 30 and -4 is raised to 0, while the text '12' is not converted but counts as no
  // number at all.
  for (const [stored, read] of [
    [500, 30],
    [-4, 0],
    ['12', 0],
  ])
    expect(frameCornerRadiusOf(frame({ 'corvana:frameCornerRadius': stored }))).toBe(read)
  expect(frameStrokeWidth(frame({ 'corvana:frameStrokeWidth': -3 }))).toBe(0)
  expect(frameStrokeWidth(frame({}))).toBe(1)
  // A start colour of 3 is no text, so it never reaches the fill props and the default start
  // colour shows instead.
  expect(
    frameFillSpec(frame({ 'corvana:frameFillGradientStart': 3, 'corvana:frameFillType': 'radial' })),
  ).toMatchObject({ gradientStart: '#2563EB', type: 'radial' })
})

test('a frame keeps its fill under keys of its own, and a plain one keeps no word of it', () => {
  const color = { fill: 'solid', fillColor: '#111111', fillType: 'color' }
  expect(applyFrameFillMeta({ mine: 1 }, color)).toEqual({ mine: 1, 'corvana:frameColor': '#111111' })
  const picture = applyFrameFillMeta({}, { assetId: 'asset:a', fill: 'solid', fillType: 'image' })
  // The picture arrives as `assetId` but is stored under the frame's image key, and `fill` itself
  // leaves no trace.
  expect(picture).toEqual({ 'corvana:frameFillImageAssetId': 'asset:a', 'corvana:frameFillType': 'image' })
  expect(frameFillSpec(frame(picture))).toMatchObject({ imageAssetId: 'asset:a', type: 'image' })
  // Here 'color' has to be written, unlike in the first case, because the meta already says
  // 'image' and would go on saying so.
  expect(applyFrameFillMeta(picture, color)).toMatchObject({ 'corvana:frameFillType': 'color' })
})

test('tones only change colours of six digits', () => {
  const shades = ['#2563EB', '#fff', 'red'].map(color => [
    shadeFrameColor(color, 'light'),
    shadeFrameColor(color, 'strong'),
  ])
  // For the red channel of #2563EB, 37 becomes 37 + 218 × 0.4 ≈ 124 (7c) when light, and 37 × 0.75
  // ≈ 28 (1c) when strong.
  expect(shades).toEqual([
    ['#7ca1f3', '#1c4ab0'],
    ['#fff', '#fff'],
    ['red', 'red'],
  ])
})

test('the settings of pictures and notes are read within their ranges', () => {
  expect(readImageFilter({ meta: { 'corvana:imageFilter': 'blur' } })).toBe('none')
  const settings = readImageFilterSettings({
    meta: {
      'corvana:imageFilterAsciiCellSize': 2,
      'corvana:imageFilterDitherThreshold': 0.9,
      'corvana:imageFilterHalftoneDotSize': '8',
    },
  })
  // 2 is raised to the minimum of 4, 0.9 is lowered to 0.5, and the text '8' gives way to the
  // usual 10.
  expect(settings).toMatchObject({ asciiCellSize: 4, ditherThreshold: 0.5, halftoneDotSize: 10 })
  const style = (value: unknown) => readNoteTextStyle({ meta: { 'corvana:note-text-style': value } })
  expect(style(['fontSize'])).toEqual({})
  // A weight is stored as text and 'center' is none of the known alignments, so only the size
  // survives.
  expect(style({ fontSize: 20, fontWeight: 700, textAlign: 'center' })).toEqual({ fontSize: 20 })
})

test('stored stops are put in order, and what is no stop is left out', () => {
  const stops = (value: unknown) =>
    readGradientStops({ fillGradientStart: 'red', fillGradientStops: value as string })
  const stored = [
    { color: 'black', offset: 80 },
    { color: 5, offset: 10 },
    { color: 'white', id: 'a', offset: -20, opacity: 150 },
  ]
  // The stop with colour 5 is gone, and black got the id with number 0 although it ends up second.
  expect(stops(JSON.stringify(stored))).toEqual([
    { color: 'white', id: 'a', offset: 0, opacity: 100 },
    { color: 'black', id: 'gradient-stop-0', offset: 80, opacity: 100 },
  ])
  for (const broken of ['[]', '{}', 'no JSON', 7, '[null]'])
    expect(stops(broken).map(({ color, offset }) => `${color} ${offset}`)).toEqual(['red 0', '#8B5CF6 100'])
  const change = gradientStopsChange('radial', stops(JSON.stringify(stored)))
  expect(change).toMatchObject({ fillGradientEnd: 'black', fillGradientStart: 'white', fillType: 'radial' })
  // Writing the stops as a change and reading them back must lose nothing, ids and opacities
  // included.
  expect(readGradientStops(change)).toEqual(stops(JSON.stringify(stored)))
})

test('a fill that is switched off or unknown is a colour, and turns go by quarters', () => {
  expect(resolveShapeFill({ assetId: 'a', fill: 'none', fillType: 'radial' })).toMatchObject({
    imageAssetId: null,
    type: 'color',
  })
  // `assetId` wins over `fillImageAssetId` when both are given.
  expect(resolveShapeFill({ assetId: 'a', fillImageAssetId: 'b', fillType: 'conic' })).toMatchObject({
    imageAssetId: 'a',
    type: 'color',
  })
  const turns = [45, -45, 135, -90, 450, '90'].map(
    turn => resolveShapeFill({ fillGradientRotation: turn as number }).gradientRotation,
  )
  // Halfway turns go up, so 45 becomes 90 and -45 becomes 0; -90 and 450 are brought into one full
  // turn as 270 and 90.
  expect(turns).toEqual([90, 0, 180, 270, 90, 0])
  expect(gradientVector('linear-vertical', 90)).toEqual({ x1: '100%', x2: '0%', y1: '0%', y2: '0%' })
  expect(gradientVector('linear-diagonal', 270)).toEqual({ x1: '0%', x2: '100%', y1: '100%', y2: '0%' })
  expect(
    readFillImageAdjustments({ fillImageExposure: 250, fillImageFit: 'contain', fillImageRotation: 450 }),
  ).toMatchObject({ exposure: 100, fit: 'fill', rotation: 90 })
})
