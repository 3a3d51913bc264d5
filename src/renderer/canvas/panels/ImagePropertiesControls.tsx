/*
 * Renders the fields of a properties panel that belong to pictures alone: the corner radius, the
 * filter, and the numbers the chosen filter takes. Each value is read from the shape on every
 * render and none is kept in local state. An edit goes out through the writer as a change to one
 * key of the shape's meta, and the fields below the select follow from the filter stored there.
 */
import type { TLImageShape } from 'tldraw'
import {
  IMAGE_CORNER_RADIUS_KEY,
  IMAGE_FILTER_KEY,
  IMAGE_FILTER_PARAMETERS,
  type ImageFilter,
  type ImageFilterSettings,
  largestCornerRadius,
  readImageCornerRadius,
  readImageFilter,
  readImageFilterSettings,
} from '../../../shared/canvas/shape-style.ts'
import { OptionSelect } from '../style/OptionSelect.tsx'
import { PanelNumber } from './PropertiesPanel.tsx'
import type { PanelWriter } from './use-panel-writer.ts'

const FILTER_OPTIONS = [
  { label: 'Original', value: 'none' },
  { label: 'ASCII', value: 'ascii' },
  { label: 'Dither', value: 'dither' },
  { label: 'Halftone', value: 'halftone' },
] as const

interface FilterField {
  /**
   * Left out where the number field's own default step will do.
   */
  dragStep?: number
  /**
   * Names the edit for the writer; the value itself is stored under the key that belongs to
   * `parameter`.
   */
  field: string
  label: string
  parameter: keyof ImageFilterSettings
  prefix: string
  suffix?: string
}

/**
 * The Record type demands an entry for every ImageFilter, so a new filter does not compile until
 * it is listed here. An empty list, as for 'none', shows no fields.
 */
const FILTER_FIELDS: Record<ImageFilter, readonly FilterField[]> = {
  none: [],
  ascii: [
    {
      field: 'image-filter-ascii-cell-size',
      label: 'Character size',
      parameter: 'asciiCellSize',
      prefix: 'Size',
      suffix: 'px',
    },
    {
      dragStep: 0.1,
      field: 'image-filter-ascii-contrast',
      label: 'Character contrast',
      parameter: 'asciiContrast',
      prefix: 'Contrast',
    },
  ],
  dither: [
    {
      field: 'image-filter-dither-cell-size',
      label: 'Dither cell size',
      parameter: 'ditherCellSize',
      prefix: 'Size',
      suffix: 'px',
    },
    {
      dragStep: 0.01,
      field: 'image-filter-dither-threshold',
      label: 'Dither threshold',
      parameter: 'ditherThreshold',
      prefix: 'Threshold',
    },
  ],
  halftone: [
    {
      field: 'image-filter-halftone-dot-size',
      label: 'Dot size',
      parameter: 'halftoneDotSize',
      prefix: 'Size',
      suffix: 'px',
    },
    {
      dragStep: 0.01,
      field: 'image-filter-halftone-dot-radius',
      label: 'Maximum dot radius',
      parameter: 'halftoneDotRadius',
      prefix: 'Radius',
    },
  ],
}

/** How round a picture's corners are, and through which filter it is seen. */
export function ImagePropertiesControls({ shape, writer }: { shape: TLImageShape; writer: PanelWriter }) {
  const filter = readImageFilter(shape)
  const settings = readImageFilterSettings(shape)
  return (
    <>
      <PanelNumber
        label="Image corner radius"
        minimum={0}
        prefix="Radius"
        suffix="px"
        value={readImageCornerRadius(shape)}
        onCommit={value => {
          // The limit depends on the shape's props, so it is worked out at the moment of the
          // commit. With a limit of 40, a typed 60 is stored as 40.
          const radius = Math.min(value, largestCornerRadius(shape.props))
          writer.change({ meta: { [IMAGE_CORNER_RADIUS_KEY]: radius } }, 'image-corner-radius')
        }}
      />
      <h3 className="col-span-2 mt-1">Filters</h3>
      <OptionSelect
        className="col-span-2"
        label="Image filter"
        options={FILTER_OPTIONS}
        value={filter}
        onChange={value => writer.change({ meta: { [IMAGE_FILTER_KEY]: value } }, 'image-filter')}
      />
      {FILTER_FIELDS[filter].map(({ field, parameter, ...labels }) => {
        // The settings are looked up by `parameter` but written back under `key`, and both come
        // from the same entry, as do the limits.
        const { key, max, min } = IMAGE_FILTER_PARAMETERS[parameter]
        return (
          <PanelNumber
            key={parameter}
            {...labels}
            maximum={max}
            minimum={min}
            value={settings[parameter]}
            onCommit={value => writer.change({ meta: { [key]: value } }, field)}
          />
        )
      })}
    </>
  )
}
