/** What each type of shape is called. */
const NAMES: Record<string, string> = {
  arrow: 'Arrow',
  blocknote: 'Document',
  'context-node': 'Context',
  'dom-component': 'Design',
  draw: 'Draw',
  embed: 'Embed',
  frame: 'Frame',
  geo: 'Shape',
  group: 'Group',
  highlight: 'Highlight',
  image: 'Image',
  'mind-elixir': 'Mind map',
  'multi-table': 'Multi-dimensional table',
  note: 'Note',
  text: 'Text',
  video: 'Video',
}

/** Where one has another name. Undefined stands for the one that all types without a name share. */
const OTHER_NAMES: Record<ShapeNamePlace, Record<string, string | undefined>> = {
  chat: {},
  layers: { component: 'design', todo: 'Todo' },
  panel: {
    blocknote: undefined,
    bookmark: 'Bookmark',
    'context-node': undefined,
    'dom-component': undefined,
    draw: 'Drawing',
    frame: undefined,
    highlight: undefined,
    line: 'Line',
    'mind-elixir': undefined,
    'multi-table': undefined,
    text: undefined,
  },
  picker: {
    'context-node': undefined,
    'dom-component': undefined,
    embed: undefined,
    highlight: undefined,
    todo: 'Todo',
  },
}

/** `picker`: the list of what a card's request can be given along. */
export type ShapeNamePlace = 'chat' | 'layers' | 'panel' | 'picker'

export function shapeName(type: string, place: ShapeNamePlace): string {
  const others = OTHER_NAMES[place]
  const name = Object.hasOwn(others, type) ? others[type] : NAMES[type]
  return name ?? (place === 'panel' ? 'Element' : type)
}
