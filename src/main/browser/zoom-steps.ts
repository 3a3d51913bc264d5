const STEPS = [0.25, 0.33, 0.5, 0.67, 0.75, 0.8, 0.9, 1, 1.1, 1.25, 1.5, 1.75, 2, 2.5, 3, 4, 5]
const TOLERANCE = 0.001

export type ZoomChange = 'in' | 'out' | 'reset'

export function zoomedBy(factor: number, change: ZoomChange): number {
  if (change === 'reset') return 1
  if (change === 'in') return STEPS.find(step => step > factor + TOLERANCE) ?? STEPS.at(-1)!
  return STEPS.findLast(step => step < factor - TOLERANCE) ?? STEPS[0]!
}
