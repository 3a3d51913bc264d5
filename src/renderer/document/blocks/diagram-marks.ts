export interface DiagramMark {
  from: number
  look: 'keyword' | 'label' | 'branch' | 'operator'
  to: number
}

const KEYWORDS =
  /(?<![\w-])(?:flowchart|graph|sequenceDiagram|classDiagram|stateDiagram-v2|stateDiagram|erDiagram|gantt|pie|journey|gitGraph|mindmap|timeline|quadrantChart|requirementDiagram|C4Context|C4Container|C4Component)(?![\w-])/g

/** A later look lies over an earlier one. */
const LOOKS: [DiagramMark['look'], RegExp][] = [
  ['keyword', KEYWORDS],
  ['label', /(?<=[[{])[^\]}\n]+/g],
  ['branch', /(?<=\|)[^|\n]+(?=\|)/g],
  ['operator', /<-->|-->|<--|==>|---|-\.->|--|->/g],
]

/** What is coloured in the source of a diagram. */
export function diagramMarks(source: string): DiagramMark[] {
  return LOOKS.flatMap(([look, pattern]) =>
    [...source.matchAll(pattern)]
      .map(({ 0: text, index }) => ({ from: index, look, to: index + text.length }))
      // A bracket that stays open holds no label. Asked in the pattern, each one would be followed to the line's end.
      .filter(({ look, to }) => look !== 'label' || source[to] === ']' || source[to] === '}'),
  )
}
