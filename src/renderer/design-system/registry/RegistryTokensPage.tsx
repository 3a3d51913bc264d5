/*
 * Lays out the fonts and the colour tokens of a design system as cards under headings. The tables
 * `FONTS` and `SECTIONS` decide what is shown and in which order, while `tokenValues` supplies
 * only the text of each value. The swatches and font samples take their look from CSS instead, so
 * the page has to stand inside an element where the variables of the same design system are set.
 * While a value is being changed the whole page renders, but only the cards whose text differs do
 * so with it.
 */
import { memo } from 'react'
import type { TokenValues } from '../../../shared/design-system/design-system-document.ts'
import { cn } from '../../controls/cn.ts'
import { BackToHome } from './BackToHome.tsx'

/**
 * One heading with its grid of colour cards.
 */
interface TokenSection {
  /**
   * Grid classes by the width of the nearest container, not of the window; below the first
   * breakpoint the cards stand in one column.
   */
  columns: string
  description: string
  /**
   * Also the React key of the section, so no two sections may share one.
   */
  title: string
  /**
   * Names without the leading dashes. Each one is used three ways: `chart-1` looks up
   * `tokenValues['chart-1']`, paints the swatch with `var(--chart-1)` and is labelled "Chart 1".
   */
  tokens: readonly string[]
}

/**
 * Written out whole, as Tailwind finds classes by scanning the source text and would miss one put
 * together at run time.
 */
const TWO_COLUMNS = '@xl:grid-cols-2'

/**
 * A token added here needs no other change on this page. One without an entry in `tokenValues`
 * still gets its card, with a dash for the value.
 */
const SECTIONS: readonly TokenSection[] = [
  {
    columns: TWO_COLUMNS,
    title: 'Primary Theme',
    description: 'The core colors that define the primary theme and overall look of the interface.',
    tokens: ['background', 'foreground', 'primary', 'primary-foreground'],
  },
  {
    columns: TWO_COLUMNS,
    title: 'Secondary & Accent',
    description: 'Colors used for secondary elements and accents throughout the interface.',
    tokens: ['secondary', 'secondary-foreground', 'accent', 'accent-foreground'],
  },
  {
    columns: TWO_COLUMNS,
    title: 'UI Component',
    description: 'Colors used for specific UI components like cards, popovers, and muted elements.',
    tokens: ['card', 'card-foreground', 'popover', 'popover-foreground', 'muted', 'muted-foreground'],
  },
  {
    columns: '@xl:grid-cols-3',
    title: 'Utility & Form',
    description: 'Colors used for borders, inputs, and other utility elements.',
    tokens: ['border', 'input', 'ring'],
  },
  {
    columns: TWO_COLUMNS,
    title: 'Status & Feedback',
    description: 'Colors used to indicate different states and provide feedback to users.',
    tokens: ['destructive', 'destructive-foreground'],
  },
  {
    columns: '@xl:grid-cols-3 @4xl:grid-cols-5',
    title: 'Chart & Visualization',
    description: 'Colors used for data visualization and charts.',
    tokens: ['chart-1', 'chart-2', 'chart-3', 'chart-4', 'chart-5'],
  },
  {
    columns: TWO_COLUMNS,
    title: 'Sidebar & Navigation',
    description: 'Colors specific to the sidebar and navigation components.',
    tokens: [
      'sidebar',
      'sidebar-foreground',
      'sidebar-primary',
      'sidebar-primary-foreground',
      'sidebar-accent',
      'sidebar-accent-foreground',
      'sidebar-border',
      'sidebar-ring',
    ],
  },
]

/**
 * Pairs of the variable that is printed and the class that sets the sample in that font. The two
 * are not derived from each other, so they have to be changed together.
 */
const FONTS = [
  ['--font-sans', 'font-sans'],
  ['--font-serif', 'font-serif'],
  ['--font-mono', 'font-mono'],
]

const SAMPLE_TEXT =
  'Lorem ipsum dolor sit amet, consectetur adipiscing elit, sed do eiusmod tempor incididunt ut labore et dolore magna aliqua.'

/** "sidebar-ring" is labelled "Sidebar Ring". */
const labelOf = (token: string) =>
  token.replace(/(?:^|-)(\w)/g, (_, letter: string) => ` ${letter.toUpperCase()}`).trim()

/** Drawn anew only when its own value changes: the values follow a pointer that drags one of them. */
const TokenCard = memo(function TokenCard({ token, value = '—' }: { token: string; value?: string }) {
  // The swatch reads the CSS variable and the text reads `value`, so the two agree only when both
  // come from the same tokens. The dash stands in for undefined alone; an empty string would be
  // shown as it is.
  return (
    <div className="flex min-w-0 flex-col gap-2 rounded-lg border bg-card p-3 text-card-foreground">
      <div className="h-14 rounded-md border" style={{ backgroundColor: `var(--${token})` }} />
      <div className="flex min-w-0 flex-col">
        <span className="font-medium">{labelOf(token)}</span>
        <code className="truncate font-mono text-muted-foreground text-xs">--{token}</code>
        <code className="truncate font-mono text-muted-foreground text-xs" title={value}>
          {value}
        </code>
      </div>
    </div>
  )
})

/**
 * Not memoized itself, since nearly every render brings new values. `TokenCard` receives plain
 * strings rather than the whole `tokenValues`, which is what lets its `memo` skip the unchanged
 * cards.
 */
export function RegistryTokensPage({
  onBack,
  tokenValues,
}: {
  onBack: () => void
  /**
   * Looked up by token name without dashes; a missing name is allowed.
   */
  tokenValues: TokenValues
}) {
  return (
    <>
      <BackToHome onClick={onBack} />
      <header className="flex flex-col gap-1">
        <h2 className="font-semibold text-2xl">Design Tokens</h2>
        <p className="text-muted-foreground">
          A comprehensive overview of all color tokens used in the design system
        </p>
      </header>
      <Section description="The core font families that define the primary typography." title="Fonts">
        {FONTS.map(([variable, className]) => (
          <div
            key={variable}
            className="flex flex-col gap-2 rounded-lg border bg-card p-3 text-card-foreground"
          >
            <p className={cn('text-base', className)}>{SAMPLE_TEXT}</p>
            <code className="font-mono text-muted-foreground text-xs">{variable}</code>
          </div>
        ))}
      </Section>
      {SECTIONS.map(({ columns, description, title, tokens }) => (
        <Section key={title} columns={columns} description={description} title={title}>
          {tokens.map(token => (
            <TokenCard key={token} token={token} value={tokenValues[token]} />
          ))}
        </Section>
      ))}
    </>
  )
}

/**
 * The common frame of the fonts and of each colour group: a heading, a sentence and a grid.
 */
function Section({
  children,
  columns,
  description,
  title,
}: {
  children: React.ReactNode
  /**
   * Left out for the fonts; `cn` drops the undefined value and the grid keeps its single column.
   */
  columns?: string
  description: string
  title: string
}) {
  return (
    <section className="flex flex-col gap-3">
      <header>
        <h3 className="font-semibold text-lg">{title}</h3>
        <p className="text-muted-foreground">{description}</p>
      </header>
      <div className={cn('grid gap-3', columns)}>{children}</div>
    </section>
  )
}
