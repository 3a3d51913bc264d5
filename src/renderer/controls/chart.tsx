/*
 * Frames a recharts drawing and supplies the body of its tooltip. `ChartContainer` publishes the
 * config twice: as CSS variables for the colours, which the drawing refers to, and through
 * context, where the tooltip looks up its labels. Both rest on the config's keys being the names
 * of the data fields.
 */
import { type ComponentProps, type CSSProperties, createContext, type ReactNode, useContext } from 'react'
import { ResponsiveContainer, Tooltip } from 'recharts'
import { cn } from './cn.ts'

/** Label and colour of each series, by the name of the data field that it draws. */
export type ChartConfig = Record<string, { color?: string; icon?: ReactNode; label?: ReactNode }>

/**
 * The empty default lets a tooltip work outside a `ChartContainer`, where it shows the bare field
 * names.
 */
const ChartConfigContext = createContext<ChartConfig>({})

export interface ChartContainerProps extends Omit<ComponentProps<'div'>, 'children'> {
  children: ComponentProps<typeof ResponsiveContainer>['children']
  config: ChartConfig
}

/** Sets `--color-<series>` for every series of the config; draw with those. */
export function ChartContainer({ children, className, config, style, ...props }: ChartContainerProps) {
  // A config of `{ sales: { color: 'red' }, cost: {} }` yields only `--color-sales: red`, as a
  // series without a colour sets no variable. The cast is needed because React's style type
  // doesn't know custom properties.
  const colors = Object.fromEntries(
    Object.entries(config).flatMap(([name, { color }]) => (color ? [[`--color-${name}`, color]] : [])),
  ) as CSSProperties
  // The caller's `style` follows the colours, so it can override one of the variables for a single
  // chart.
  return (
    <ChartConfigContext value={config}>
      <div
        data-slot="chart"
        className={cn(
          'aspect-video w-full text-xs [&_.recharts-cartesian-axis-tick-value]:fill-muted-foreground!',
          '[&_.recharts-cartesian-grid_line]:stroke-border [&_.recharts-layer]:outline-none [&_.recharts-surface]:outline-none',
          '[&_.recharts-surface:focus-visible]:outline-2 [&_.recharts-surface:focus-visible]:outline-ring',
          className,
        )}
        style={{ ...colors, ...style }}
        {...props}
      >
        <ResponsiveContainer>{children}</ResponsiveContainer>
      </div>
    </ChartConfigContext>
  )
}

export const ChartTooltip = Tooltip

/** What the chart kit hands to a tooltip or legend, as far as it is shown here. */
interface ChartSeries {
  color?: string
  dataKey?: unknown
  name?: unknown
  value?: unknown
}

export interface ChartTooltipContentProps {
  active?: boolean
  className?: string
  hideLabel?: boolean
  label?: ReactNode
  payload?: readonly ChartSeries[]
}

export function ChartTooltipContent({
  active,
  className,
  hideLabel,
  label,
  payload,
}: ChartTooltipContentProps) {
  const config = useContext(ChartConfigContext)
  // Recharts may render the content while nothing is pointed at; without this an empty box would
  // be drawn.
  if (!active || !payload?.length) return null
  return (
    <div
      className={cn(
        'grid min-w-32 gap-1 rounded-md border bg-popover px-2 py-1.5 text-popover-foreground text-xs shadow-floating',
        className,
      )}
    >
      {!hideLabel && <div className="font-medium">{label}</div>}
      {payload.map(series => {
        // The data field comes before the display name because the config is keyed by field.
        // Recharts also allows numbers and functions as `dataKey`, hence the conversion to a
        // string. The result serves as React's key too, so it should be unique within one tooltip.
        const name = String(series.dataKey ?? series.name)
        return (
          <div key={name} className="flex items-center gap-2">
            <span className="size-2 rounded-sm" style={{ backgroundColor: series.color }} />
            <span className="text-muted-foreground">{config[name]?.label ?? name}</span>
            <span className="ml-auto font-medium tabular-nums">
              {typeof series.value === 'number' ? series.value.toLocaleString() : String(series.value)}
            </span>
          </div>
        )
      })}
    </div>
  )
}
