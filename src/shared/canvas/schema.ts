import {
  createShapePropsMigrationIds,
  createTLSchema,
  DefaultFontStyle,
  defaultBindingSchemas,
  defaultShapeSchemas,
  geoShapeMigrations,
  type SchemaPropsInfo,
  type TLPropsMigrations,
  type TLSchema,
  textShapeMigrations,
} from '@tldraw/tlschema'
import { isRecord } from '../unknown-values.ts'
import { CANVAS_GEO_PROPS, CANVAS_SHAPE_PROPS, CANVAS_TEXT_PROPS } from './shape-props.ts'

const NO_MIGRATIONS: TLPropsMigrations = { sequence: [] }

/** Stored canvases name this number. It follows the kit's own four, so a newer kit may need it to be told apart. */
const textVersions = createShapePropsMigrationIds('text', { AddVerticalAlign: 5 })

/** Older texts stand at the top of their box. */
export const CANVAS_TEXT_MIGRATIONS: TLPropsMigrations = {
  sequence: [
    ...textShapeMigrations.sequence,
    {
      id: textVersions.AddVerticalAlign,
      up: props => {
        props.verticalAlign ??= 'start'
      },
      down: props => {
        delete props.verticalAlign
      },
    },
  ],
}

/** What the application's own shapes are checked against, by type. */
export const CANVAS_CUSTOM_SHAPE_SCHEMAS: Record<string, SchemaPropsInfo> = {
  ...Object.fromEntries(
    Object.entries(CANVAS_SHAPE_PROPS).map(([type, props]) => [type, { migrations: NO_MIGRATIONS, props }]),
  ),
  geo: { migrations: geoShapeMigrations, props: CANVAS_GEO_PROPS },
  text: { migrations: CANVAS_TEXT_MIGRATIONS, props: CANVAS_TEXT_PROPS },
}

export const CANVAS_BINDING_SCHEMAS: Record<string, SchemaPropsInfo> = {
  ...defaultBindingSchemas,
  'flow-edge': { migrations: NO_MIGRATIONS, props: {} },
}

export function createCanvasSchema(): TLSchema {
  return createTLSchema({
    bindings: CANVAS_BINDING_SCHEMAS,
    shapes: { ...defaultShapeSchemas, ...CANVAS_CUSTOM_SHAPE_SCHEMAS },
  })
}

/** The fonts that a stored canvas names. The kit refuses it whole while one of them is unknown. */
export function fontsOf(store: Record<string, unknown>): string[] {
  const fonts = new Set<string>()
  for (const record of Object.values(store)) {
    if (!isRecord(record) || !isRecord(record.props)) continue
    const { font } = record.props
    if (typeof font === 'string') fonts.add(font)
  }
  return [...fonts]
}

/** Lets texts be written in these fonts, whether this machine has them or not. */
export function allowFonts(fonts: readonly string[]): void {
  const values: readonly string[] = DefaultFontStyle.values
  const unknown = fonts.filter(font => !values.includes(font)) as typeof DefaultFontStyle.values
  if (unknown.length > 0) DefaultFontStyle.addValues(...unknown)
}
