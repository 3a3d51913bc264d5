import { describe, expect, test } from 'vitest'
import {
  ALL_TOOLS,
  allToolsForSurface,
  carriedOutTools,
  getToolDefinition,
  withWorkspaceTabId,
} from './catalogue.ts'
import type { EditorTools } from './editor-tools.ts'
import { MUTATING_TOOL_NAMES, summarizeToolResult } from './result-summary.ts'
import { describeIssues, schemaIssues } from './schema-check.ts'
import type { ToolHost, ToolSurface } from './tool-surfaces.ts'

const names = (surface: ToolSurface, host?: ToolHost) =>
  allToolsForSurface(surface, host).map(tool => tool.name)

describe('surfaces', () => {
  test.each<[ToolSurface, ToolHost, number]>([
    ['group', 'canvas', 64],
    ['blocknote', 'canvas', 41],
    ['browser', 'canvas', 19],
    ['canvas', 'canvas', 62],
    ['design', 'canvas', 6],
    ['mindmap', 'canvas', 22],
    ['multitable', 'canvas', 30],
    ['workspace', 'canvas', 17],
    ['none', 'canvas', 0],
    ['group', 'resource-tab', 0],
    ['browser', 'resource-tab', 0],
    ['blocknote', 'resource-tab', 39],
    ['multitable', 'resource-tab', 29],
    ['workspace', 'resource-tab', 16],
  ])('%s on %s offers %i tools', (surface, host, count) => {
    expect(names(surface, host)).toHaveLength(count)
  })

  test('only conversations about the workspace read other resources', () => {
    expect(names('canvas')).not.toContain('workspace_read_resource')
    expect(names('workspace')).toContain('workspace_read_resource')
    expect(names('multitable', 'resource-tab')).not.toContain('multitable_create')
    expect(names('blocknote', 'resource-tab')).not.toContain('task_delete')
  })

  test('in a group, tools on a resource name the member and those on the workspace do not', () => {
    expect(names('group').some(name => name.startsWith('browser_'))).toBe(false)
    const find = (name: string) => allToolsForSurface('group').find(tool => tool.name === name)
    expect(find('task_create')).toBe(getToolDefinition('task_create'))
    const shape = find('canvas_get_shape')!
    expect(schemaIssues(shape.inputSchema, { shapeId: 'shape:a' })).toHaveLength(1)
    expect(schemaIssues(shape.inputSchema, { shapeId: 'shape:a', workspaceTabId: 'canvas-1-1' })).toEqual([])
  })

  const canvas: EditorTools = { surface: 'canvas', host: 'canvas', carriedOut: ['canvas'] }
  const table: EditorTools = {
    surface: 'multitable',
    host: 'resource-tab',
    carriedOut: ['multitable'],
  }
  const workspaceTools = names('workspace')
  test.each<[string, ToolSurface, ToolHost, EditorTools[], string[]]>([
    ['nothing but the workspace', 'group', 'canvas', [], []],
    ['what any editor takes', 'group', 'canvas', [canvas, table], ['canvas', 'multitable']],
    ['what its own editor takes', 'canvas', 'canvas', [canvas, table], ['canvas']],
    ['nothing of other editors', 'blocknote', 'resource-tab', [canvas, table], []],
    ['no tools at all', 'none', 'canvas', [canvas], []],
  ])('a run is offered %s: %s on %s', (_, surface, host, editors, families) => {
    const offered = carriedOutTools(surface, host, editors).map(tool => tool.name)
    const ofEditors = offered.filter(name => !workspaceTools.includes(name))
    expect([...new Set(ofEditors.map(name => name.split('_')[0]))]).toEqual(families)
    expect(offered.includes('task_create')).toBe(surface !== 'none')
    // It makes a table on a canvas, and the canvas doesn't do that yet.
    expect(offered).not.toContain('multitable_create')
  })

  test('alternatives of a schema accept the member too', () => {
    const schema = withWorkspaceTabId({
      type: 'object',
      properties: { id: { type: 'string' }, index: { type: 'integer' } },
      additionalProperties: false,
      anyOf: [
        { required: ['id'] },
        { properties: { index: { type: 'integer' } }, required: ['index'], additionalProperties: false },
      ],
    })
    expect(schemaIssues(schema, { id: 'a', workspaceTabId: 't' })).toEqual([])
    expect(schemaIssues(schema, { index: 1, workspaceTabId: 't' })).toEqual([])
    expect(schemaIssues(schema, { index: 1 })).not.toEqual([])
  })
})

describe('schemas', () => {
  test('66 tools, each with an object of arguments and no alternatives at the top, which model services refuse', () => {
    expect(new Set(ALL_TOOLS.map(tool => tool.name)).size).toBe(66)
    for (const { annotations, inputSchema, name } of ALL_TOOLS) {
      expect(annotations.title).toBe(name)
      expect(inputSchema.type, name).toBe('object')
      expect(
        ['anyOf', 'oneOf', 'allOf'].filter(keyword => keyword in inputSchema),
        name,
      ).toEqual([])
    }
  })

  const weekly = { type: 'weekly', time: '09:00', weekdays: [1] }
  test.each<[string, unknown, boolean]>([
    ['multitable_add_rows', { rows: [{ Name: 'A', Tags: ['x'], Done: true, Note: null }] }, true],
    ['multitable_add_rows', { rows: [{}] }, false],
    ['multitable_add_rows', { rows: [{ id: 'row-1', Name: 'A' }] }, false],
    ['multitable_replace_rows', { rows: [] }, true],
    [
      'multitable_update_view',
      { viewId: 'v', view: { filters: [{ fieldId: 'f', operator: 'blank' }] } },
      true,
    ],
    ['blocknote_insert_block', { block: { type: 'heading', content: 'Plan', props: { level: 7 } } }, false],
    [
      'blocknote_insert_block',
      { block: { type: 'multiTable', columns: [{ name: 'Name' }] }, index: 2 },
      true,
    ],
    ['browser_read_page_context', { scope: 'article', extra: 1 }, false],
    ['canvas_create_shape', { kind: 'circle', width: 200 }, true],
    [
      'mindmap_create',
      { root: { topic: 'A', children: [{ topic: 'B', children: [{ topic: ' ' }] }] } },
      false,
    ],
    [
      'mindmap_create',
      { root: { topic: 'A', children: [{ topic: 'B', children: [{ topic: 'C' }] }] } },
      true,
    ],
    ['task_move', { taskIds: Array(21).fill('a') }, false],
    ['task_schedule_create', { instructions: 'Report', schedule: weekly }, true],
    ['task_schedule_create', { instructions: 'Report', schedule: { type: 'interval', minutes: 30 } }, true],
    ['task_schedule_create', { instructions: 'Report', schedule: { ...weekly, day: 3 } }, false],
    ['task_schedule_create', { instructions: 'Report', schedule: { type: 'daily', time: '24:00' } }, false],
    ['workspace_close_tab', {}, true],
  ])('%s takes %j: %s', (name, argumentsValue, fits) => {
    expect(schemaIssues(getToolDefinition(name)!.inputSchema, argumentsValue).length === 0).toBe(fits)
  })

  test('of a schedule, only what the meant repetition lacks is told', () => {
    const { inputSchema } = getToolDefinition('task_schedule_create')!
    const issues = schemaIssues(inputSchema, {
      instructions: 'Report',
      schedule: { type: 'weekly', time: '09:00' },
    })
    expect(describeIssues(issues)).toBe('schedule: Instance does not have required property "weekdays".')
  })
})

describe('results', () => {
  const column = {
    id: 'field-1',
    name: 'Tags',
    options: ['x'],
    source: { kind: 'manual' },
    type: 'multi-select',
  }
  const table = {
    columns: [column],
    rows: [{ Tags: ['x'], id: 'row-1' }],
    shapeId: 'multi-table-1-1',
    title: '',
    views: [{ id: 'view-1', name: 'Table', type: 'table' }],
  }
  const document = {
    blocks: [{ id: 'b', type: 'heading' }],
    id: 'document-1-1',
    markdown: '# Plan',
    title: 'Plan',
  }
  const element = {
    id: 'shape:a',
    kind: 'note',
    parentId: 'page:a',
    props: { w: 1 },
    rotation: 0,
    x: 1.5,
    y: -2,
  }
  const schedule = {
    id: 'a',
    title: 'A',
    recurrence: 'Daily',
    timezone: 'UTC',
    nextRunAt: '',
    reused: false,
    redacted: false,
  }

  /** What the pages answer, as the surfaces build it. */
  test.each<[string, unknown]>([
    ['multitable_get', table],
    [
      'multitable_create',
      { ...table, createdColumnIds: ['field-1'], createdRowIds: [], createdViewIds: ['view-1'] },
    ],
    ['multitable_get_selection', { cells: [], columns: [], range: null, rows: [], shapeId: 'a' }],
    ['multitable_list_rows', { hasMore: false, rows: table.rows, total: 1 }],
    ['multitable_update_row', { ...table, updatedRowId: 'row-1' }],
    ['blocknote_get_document', { id: 'document-1-1', markdown: '', title: '' }],
    ['blocknote_insert_block', { ...document, createdBlockIds: ['b'] }],
    ['blocknote_list_blocks', { blocks: document.blocks, count: 1 }],
    [
      'browser_read_page_context',
      { headings: [], interactiveElements: [{ role: 'link' }], pageLocation: 'https://a.b/' },
    ],
    ['browser_read_selection', { text: 'quote', element: { tagName: 'p' } }],
    ['canvas_list_shapes', [{ ...element, props: {} }]],
    ['canvas_update_shape', element],
    ['canvas_duplicate_shapes', [element]],
    ['canvas_zoom_to_shapes', { viewport: { x: 0, y: 0, zoom: 0.5 } }],
    [
      'mindmap_get',
      {
        children: [{ children: [], id: 'n', topic: 'B' }],
        nodeCount: 2,
        rootId: 'r',
        shapeId: 's',
        topic: 'A',
      },
    ],
    ['task_create', { id: 'group-1-1', kind: 'group', title: 'Launch' }],
    [
      'task_list',
      {
        groups: [{ id: 'g', taskIds: [], title: '' }],
        tasks: [{ id: 't', kind: 'agent', title: '', zone: 'recents' }],
      },
    ],
    ['task_move', { moved: 2 }],
    [
      'task_open_url',
      { tasks: [{ id: 'pending-workspace-task:1:0', kind: 'browser', title: 'Opening page' }] },
    ],
    ['task_schedule_update', schedule],
    ['workspace_close_tab', { id: 't', status: 'confirmation-required' }],
    ['workspace_delete_directory', { path: 'a', recoverable: true }],
  ])('the answer of %s passes, in full and condensed', (toolName, data) => {
    const { outputSchema } = getToolDefinition(toolName)!
    const result = { success: true as const, data, message: '' }
    expect(schemaIssues(outputSchema, { data, message: '' })).toEqual([])
    const summary = summarizeToolResult(toolName, result) as typeof result
    expect(schemaIssues(outputSchema, { data: summary.data, message: '' })).toEqual([])
  })

  test('a change keeps its receipt and leaves the rest of the resource out', () => {
    expect(MUTATING_TOOL_NAMES.size).toBe(32)
    const edited = { success: true as const, data: { ...document, updatedBlockId: 'b' }, message: 'Updated.' }
    expect(summarizeToolResult('blocknote_update_block', edited)).toEqual({
      success: true,
      data: { id: 'document-1-1', title: 'Plan', updatedBlockId: 'b' },
      message: 'Updated.',
    })
  })
})
