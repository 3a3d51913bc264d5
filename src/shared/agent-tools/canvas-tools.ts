/*
 * Declares the tools with which an agent reads, draws on and rearranges a canvas, as names,
 * descriptions, schemas and hints; carrying them out is left to other code. Shape IDs tie the
 * calls together: listing or creating shapes yields IDs, which later calls take to connect,
 * change, move or delete them. Small schema pieces are built first and shared by many tools, so
 * editing one changes several contracts at once. Results differ in detail on purpose, from full
 * properties for one shape to little more than ID and kind for long lists.
 */
import type { JsonSchema } from './schema-check.ts'
import {
  ADDS,
  boolean,
  CHANGES,
  choice,
  defineTool,
  integer,
  list,
  nonBlank,
  number,
  object,
  READS,
  REMOVES,
  record,
  text,
  texts,
} from './tool-definition.ts'

/** The agent's word for each drawn form, and the canvas kit's. */
export const GEO_KIND_BY_AGENT_KIND = {
  circle: 'ellipse',
  square: 'rectangle',
  'arrow-down': 'arrow-down',
  'arrow-left': 'arrow-left',
  'arrow-right': 'arrow-right',
  'arrow-up': 'arrow-up',
  rectangle: 'rectangle',
  diamond: 'diamond',
  ellipse: 'ellipse',
  triangle: 'triangle',
  star: 'star',
  heart: 'heart',
  cloud: 'cloud',
  hexagon: 'hexagon',
  octagon: 'octagon',
  oval: 'oval',
  pentagon: 'pentagon',
  rhombus: 'rhombus',
  'rhombus-2': 'rhombus-2',
  trapezoid: 'trapezoid',
  'check-box': 'check-box',
  'x-box': 'x-box',
} as const
/**
 * Built from the keys of the map, so a form added there can be asked for at once. The three kinds
 * in front have no entry in the map, so a lookup for `text`, `note` or `arrow` finds nothing. The
 * map also loses a distinction: `circle` becomes `ellipse` and `square` becomes `rectangle`, so
 * equal sides have to come from the width and height.
 */
export const CANVAS_SHAPE_KINDS = ['text', 'note', 'arrow', ...Object.keys(GEO_KIND_BY_AGENT_KIND)]

/**
 * Whether an ID may be left out is decided by each tool's list of required fields, not here:
 * canvas_get_shape omits it from that list and falls back to the selection, while
 * canvas_update_shape requires it.
 */
const shapeId = nonBlank('Shape ID from canvas_list_shapes or a creating call.')
/**
 * For tools that make no sense without a target, such as deleting or moving. Selecting and zooming
 * build their lists directly from `shapeId` instead, without the minimum, because an empty
 * selection is a valid request.
 */
const shapeIds = (description: string) => list(shapeId, description, { minItems: 1 })
/**
 * Adds the description by spreading, since `object` is given only the fields here. Neither
 * coordinate is named as required.
 */
const point = (description: string): JsonSchema => ({ ...object({ x: number(), y: number() }), description })
/**
 * No property names are listed, because the style fields depend on the kind of shape. The
 * description therefore sends the agent to a shape it has read for valid names and values.
 * Creating and updating share this schema.
 */
const shapeProps: JsonSchema = {
  type: 'object',
  description:
    'Style of the shape as the canvas stores it, such as color, fill or dash. Copy names and values from a shape that you read.',
}

/**
 * The common base of the full element, the changed element and the answer of canvas_update_shape.
 * A field added here appears in all three, but stays optional until it is also named in their
 * required lists, which hold only `id` and `kind`.
 */
const elementFields = {
  id: text(),
  kind: text(),
  parentId: text(),
  rotation: number(),
  x: number(),
  y: number(),
}
/**
 * The only result form that describes `props`, used by canvas_get_shape alone. They are optional
 * even there.
 */
const element = record({ ...elementFields, props: { type: 'object' } }, ['id', 'kind'])
/** The props can hold a whole document; after a change the agent rarely needs them. */
const changedElement = record(elementFields, ['id', 'kind'])
/** A canvas can hold thousands, so lists are only checked for what every caller reads. */
const elements = list(record({ id: text(), kind: text() }, ['id', 'kind']))
/** With all that they hold, but only where the agent has something else in mind. */
const current = { currentShapes: elements }
/**
 * Shared by canvas_get_state and canvas_zoom_to_shapes, so the agent reads the view in the same
 * form before and after moving it.
 */
const viewport = record({ x: number(), y: number(), zoom: number() })

/**
 * The hints follow the effect of a repeated call. Moving adds a distance, so a delta of 10 sent
 * twice shifts a shape by 20, and `idempotentHint` is overridden to false; resizing sets a final
 * size, so sending it again changes nothing. Selecting and zooming count as changes, not reads,
 * because they alter what the user sees. The patch of canvas_update_shape needs at least one
 * property, so an empty one does not fit the schema. For canvas_delete_shapes only
 * `deletedShapeIds` is required in the answer, and `currentShapes` may be absent.
 */
export const CANVAS_TOOLS = [
  defineTool({
    name: 'canvas_get_state',
    description:
      'Read what the user sees: the current page, the selection, the number of shapes and the viewport.',
    input: object({}),
    result: record({ currentPageId: text(), selectedShapeIds: texts(), shapeCount: integer(), viewport }, [
      'selectedShapeIds',
    ]),
    hints: READS,
  }),
  defineTool({
    name: 'canvas_list_shapes',
    description: 'List the shapes of the current page with kind, place and ID.',
    input: object({
      kinds: list(
        text(),
        'Only these kinds, such as note, ellipse, image, blocknote, mind-elixir or multi-table.',
      ),
      selectedOnly: boolean('Only what the user has selected.'),
      includeProps: boolean(
        'Also size, text and style. Leave it out on a full canvas: the answer gets long.',
      ),
    }),
    result: elements,
    hints: READS,
  }),
  defineTool({
    name: 'canvas_get_shape',
    description: 'Read one shape with all of its properties; without an ID the first selected one.',
    input: object({ shapeId }),
    result: element,
    hints: READS,
  }),
  defineTool({
    name: 'canvas_create_shape',
    description:
      'Draw one shape, text or note. Without a position it goes to a free place in view. To join two shapes use canvas_connect_shapes, not an arrow; for documents, tables and mind maps use their own tools.',
    input: object(
      {
        kind: choice(CANVAS_SHAPE_KINDS, 'What to draw. The arrow- kinds are block arrows.'),
        text: text('Text inside the shape.'),
        position: point('Top left corner on the page.'),
        width: number('Width; 160 when left out.'),
        height: number('Height; 160 when left out, and as wide as high for circle and square.'),
        props: shapeProps,
      },
      ['kind'],
    ),
    result: changedElement,
    hints: ADDS,
  }),
  defineTool({
    name: 'canvas_connect_shapes',
    description: 'Join two shapes by an arrow that follows them when they move.',
    input: object(
      { sourceId: nonBlank('Shape where the arrow starts.'), targetId: nonBlank('Shape that it points to.') },
      ['sourceId', 'targetId'],
    ),
    result: changedElement,
    hints: ADDS,
  }),
  defineTool({
    name: 'canvas_insert_asset',
    description:
      'Put an image that was generated in this conversation on the canvas. An image that is there already is not added twice.',
    input: object(
      {
        artifactRef: nonBlank(
          'Which image: "latest", an artifact ID, or an asset reference that this conversation or canvas already holds.',
        ),
      },
      ['artifactRef'],
    ),
    result: changedElement,
    hints: ADDS,
  }),
  defineTool({
    name: 'canvas_create_dom_component',
    description:
      'Create a live design preview on the canvas from HTML and CSS, such as a page, a card or a slide. Write complete, self-contained markup: scripts run inside the preview alone, and nothing is loaded from the network.',
    input: object(
      {
        title: nonBlank('Name of the design.'),
        html: nonBlank('Body markup.'),
        css: text('Styles of the markup.'),
        width: number('Width of the preview; 1280 when left out.'),
        height: number('Height of the preview; 720 when left out.'),
      },
      ['html'],
    ),
    result: changedElement,
    hints: ADDS,
  }),
  defineTool({
    name: 'canvas_update_shape',
    description:
      'Change a shape: place, size, rotation, text or style. html, css and title are for design previews.',
    input: object(
      {
        shapeId,
        patch: {
          ...object({
            x: number(),
            y: number(),
            rotation: number('Rotation in radians.'),
            width: number(),
            height: number(),
            text: text('New text of a drawn shape, text, note or arrow.'),
            html: nonBlank('New markup of a design preview, complete.'),
            css: text('New styles of a design preview, complete.'),
            title: text('New name of a design preview.'),
            props: shapeProps,
          }),
          description: 'What changes; the rest stays.',
          minProperties: 1,
        },
      },
      ['shapeId', 'patch'],
    ),
    result: record({ ...elementFields, ...current }, ['id', 'kind']),
    hints: CHANGES,
  }),
  defineTool({
    name: 'canvas_delete_shapes',
    description: 'Delete shapes with everything inside them, documents and tables included.',
    input: object({ shapeIds: shapeIds('Shapes to delete.') }, ['shapeIds']),
    result: record({ ...current, deletedShapeIds: texts() }, ['deletedShapeIds']),
    hints: REMOVES,
  }),
  defineTool({
    name: 'canvas_move_shapes',
    description: 'Move shapes together by a distance. For an exact place use canvas_update_shape.',
    input: object(
      { shapeIds: shapeIds('Shapes to move.'), delta: point('Distance to the right (x) and down (y).') },
      ['shapeIds', 'delta'],
    ),
    result: elements,
    hints: { ...CHANGES, idempotentHint: false },
  }),
  defineTool({
    name: 'canvas_resize_shape',
    description: 'Give a shape a new width and height.',
    input: object({ shapeId, width: number('New width, above 0.'), height: number('New height, above 0.') }, [
      'shapeId',
      'width',
      'height',
    ]),
    result: changedElement,
    hints: CHANGES,
  }),
  defineTool({
    name: 'canvas_duplicate_shapes',
    description: 'Copy shapes. The copies are selected afterwards, and the answer lists them.',
    input: object(
      {
        shapeIds: shapeIds('Shapes to copy.'),
        offset: point('Distance of the copies; 16 to the right and down when left out.'),
      },
      ['shapeIds'],
    ),
    result: elements,
    hints: ADDS,
  }),
  defineTool({
    name: 'canvas_select_shapes',
    description:
      'Select exactly these shapes, to show the user which ones you mean. An empty list selects nothing.',
    input: object({ shapeIds: list(shapeId, 'Shapes to select.') }, ['shapeIds']),
    result: record({ selectedShapeIds: texts() }, ['selectedShapeIds']),
    hints: CHANGES,
  }),
  defineTool({
    name: 'canvas_zoom_to_shapes',
    description: 'Move the view so that these shapes, or else the selected ones, fill it.',
    input: object({
      shapeIds: list(shapeId, 'Shapes to show; the selection when left out.'),
      padding: number('Free space around them; 32 when left out.'),
    }),
    result: record({ viewport }),
    hints: CHANGES,
  }),
]
