import type { JsonSchema } from './schema-check.ts'
import {
  ADDS,
  CHANGES,
  choice,
  defineTool,
  integer,
  list,
  nonBlank,
  object,
  READS,
  REMOVES,
  record,
  text,
  texts,
} from './tool-definition.ts'

const shapeId = nonBlank('The mind-map shape on the canvas; the one selected mind map when left out.')
const nodeId = nonBlank('Node ID from mindmap_get.')
const position = integer('Place among the children, counted from 0; last when left out.')

/** Trees nest without a limit that a schema could tell, so the levels below the root refer to one definition. */
const $defs = {
  node: {
    type: 'object',
    properties: {
      topic: nonBlank('Text of the node; a few words.'),
      id: text('Node ID; one is made when left out.'),
      children: { type: 'array', maxItems: 100, items: { $ref: '#/$defs/node' } },
    },
    required: ['topic'],
    additionalProperties: false,
  },
}
const tree = (description: string) => ({
  $ref: '#/$defs/node',
  type: 'object',
  description: `${description} Each node has a topic and may have a list of children.`,
})

const summary = { shapeId: text(), rootId: text(), topic: text(), nodeCount: integer() }
const wholeTree: JsonSchema = record({ ...summary, children: list({ type: 'object' }) }, ['rootId', 'topic'])

/**
 * A change of one node answers with its id; the tree can be read again. It comes by itself only where the agent has
 * something else in mind.
 */
function changed(receipt: Record<string, JsonSchema>): JsonSchema {
  return record({ ...summary, currentTree: { type: 'object' }, ...receipt }, ['rootId'])
}

export const MINDMAP_TOOLS = [
  defineTool({
    name: 'mindmap_create',
    description: 'Create a mind map on the canvas from a whole tree, in one call.',
    input: { ...object({ root: tree('Root node with all of its branches.') }, ['root']), $defs },
    result: wholeTree,
    hints: ADDS,
  }),
  defineTool({
    name: 'mindmap_get',
    description: 'Read a mind map as a tree with node IDs.',
    input: object({ shapeId }),
    result: wholeTree,
    hints: READS,
  }),
  defineTool({
    name: 'mindmap_replace_tree',
    description:
      'Replace the whole mind map. Nodes that the new tree leaves out are lost; keep the IDs of those that stay. For one node use the other mind-map tools.',
    input: { ...object({ shapeId, root: tree('New root node with all of its branches.') }, ['root']), $defs },
    result: wholeTree,
    hints: REMOVES,
  }),
  defineTool({
    name: 'mindmap_add_node',
    description: 'Add a node under another one, or as its sibling.',
    input: object(
      {
        shapeId,
        topic: nonBlank('Text of the new node.'),
        targetNodeId: nonBlank('Node to add it to; the root when left out.'),
        relation: choice(['child', 'sibling'], 'child when left out. The root has no siblings.'),
        position,
      },
      ['topic'],
    ),
    result: changed({ createdNodeId: text() }),
    hints: ADDS,
  }),
  defineTool({
    name: 'mindmap_update_node',
    description: 'Change the text of a node.',
    input: object({ shapeId, nodeId, topic: nonBlank('New text of the node.') }, ['nodeId', 'topic']),
    result: changed({ updatedNodeId: text() }),
    hints: CHANGES,
  }),
  defineTool({
    name: 'mindmap_delete_nodes',
    description: 'Delete nodes with everything below them. The root cannot be deleted.',
    input: object({ shapeId, nodeIds: list(nodeId, 'Nodes to delete.', { minItems: 1 }) }, ['nodeIds']),
    result: changed({ deletedNodeIds: texts() }),
    hints: REMOVES,
  }),
  defineTool({
    name: 'mindmap_move_node',
    description: 'Move a node, with everything below it, under another one.',
    input: object(
      { shapeId, nodeId, parentNodeId: nonBlank('New parent; the root when left out.'), position },
      ['nodeId'],
    ),
    result: changed({ movedNodeId: text() }),
    hints: CHANGES,
  }),
]
