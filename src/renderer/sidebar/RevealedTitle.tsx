import { type CSSProperties, useLayoutEffect, useRef } from 'react'
import { cn } from '../controls/cn.ts'
import { TITLE_WAVE as wave } from '../tasks/task-motion.ts'

/** How much of the band the colours take. */
const COLOR_SPREAD = 0.44

/** The colours of a sunrise, each with its place from 0 to 1. */
const SUNRISE: [color: string, position: number][] = [
  ['#B6D3EF', 0],
  ['#CAD1D7', 0.153],
  ['#D7CFC8', 0.252],
  ['#E1CDB9', 0.341],
  ['#EAC6A5', 0.424],
  ['#EDB185', 0.505],
  ['#EF9B62', 0.586],
  ['#F18F60', 0.669],
  ['#F48D7A', 0.758],
  ['#F78A94', 0.857],
  ['#F888A0', 1],
]

/** The band of colours that runs over the title, in the text's own colour outside it. */
function sunriseGradient(spreadPx: number): string {
  const middle = spreadPx * wave.midRatio
  const at = (offsetPx: number) => `calc(50% + ${offsetPx.toFixed(2)}px)`
  const soft = (color: string) => `color-mix(in oklab, ${color}, currentColor 42%)`
  const colors = SUNRISE.map(
    ([color, position]) => `${color} ${at(middle * (position - 0.5) * 2 * COLOR_SPREAD)}`,
  )
  const stops = [
    `currentColor ${at(-spreadPx)}`,
    `${soft(SUNRISE[0]![0])} ${at(-middle)}`,
    ...colors,
    `${soft(SUNRISE.at(-1)![0])} ${at(middle)}`,
    `currentColor ${at(spreadPx)}`,
  ]
  return `linear-gradient(${wave.angle}deg, ${stops.join(', ')})`
}

/** Lifts one letter after the other while the colours pass. Answers the function that ends it. */
function playWave(title: HTMLElement): () => void {
  const letters = [...title.children] as HTMLElement[]
  const scale = (Number.parseFloat(getComputedStyle(title).fontSize) || wave.baseFontPx) / wave.baseFontPx
  const width =
    Math.max(0, ...letters.map(letter => letter.offsetLeft + letter.offsetWidth)) || wave.fallbackTextWidthPx
  const spread = Math.min(letters.length * wave.spreadPerCharacterPx, wave.maxSpreadPx) * scale
  const band = Math.max(1, width + 2 * spread)
  const backgroundImage = sunriseGradient(spread)
  const steps = Array.from({ length: wave.keyframes }, (_, index) => index / (wave.keyframes - 1))
  const animations = letters.map(letter => {
    const centre = letter.offsetLeft + letter.offsetWidth / 2
    Object.assign(letter.style, {
      backgroundClip: 'text',
      backgroundImage,
      backgroundRepeat: 'no-repeat',
      backgroundSize: `${band}px 100%`,
      webkitTextFillColor: 'transparent',
    })
    const frames = steps.map(step => {
      const crest = -spread + (width + 2 * spread) * step
      const distance = Math.min(1, Math.abs(centre - crest) / (wave.radiusPx * scale))
      return {
        backgroundPosition: `${crest - band / 2 - letter.offsetLeft}px center`,
        transform: `translateY(${wave.peakPx * Math.sqrt(1 - distance ** 2)}px)`,
      }
    })
    return letter.animate(frames, { duration: wave.durationMs, easing: wave.easing, fill: 'forwards' })
  })
  return () => {
    for (const animation of animations) animation.cancel()
    for (const letter of letters) letter.removeAttribute('style')
  }
}

/** Scripts whose letters join or stack: taken apart they would be others. */
const JOINED_SCRIPTS = /[\u0590-\u109f\u1780-\u18af]/

/** The parts of a title that can move on their own. */
function lettersOf(title: string): string[] {
  if (JOINED_SCRIPTS.test(title)) return title.split(/(?<= )/)
  return Array.from(new Intl.Segmenter().segment(title), ({ segment }) => segment)
}

/** The title of a group that just appears: a grey bar, then the letters, then a wave through them. */
export function RevealedTitle({ stage, title }: { stage: number; title: string }) {
  const letters = useRef<HTMLSpanElement>(null)
  const isWaving = stage >= 4
  // biome-ignore lint/correctness/useExhaustiveDependencies: another title has other letters
  useLayoutEffect(
    () => (isWaving && letters.current ? playWave(letters.current) : undefined),
    [isWaving, title],
  )
  const fade: CSSProperties = { transitionDuration: '180ms' }
  return (
    <span className="relative flex min-w-0 flex-1 items-center">
      <span
        aria-hidden="true"
        className={cn(
          'absolute left-0 h-3 w-26 rounded-sm bg-current/12 transition-opacity',
          stage >= 3 ? 'opacity-0' : 'delay-100 starting:opacity-0',
        )}
        data-browser-link-group-skeleton={stage < 3 ? '' : undefined}
        style={fade}
      />
      <span
        ref={letters}
        className={cn('relative truncate py-0.5 transition-opacity', stage < 3 && 'opacity-0')}
        data-browser-link-group-title-wave={isWaving ? '' : undefined}
        style={fade}
      >
        {lettersOf(title).map((letter, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a letter is its place in the title
          <span key={index} className="inline-block">
            {letter.replace(/ $/, '\u00a0')}
          </span>
        ))}
      </span>
    </span>
  )
}
