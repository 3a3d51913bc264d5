/*
 * Joins two changed versions of a shape's props, given the base that both came from. Members are
 * merged one by one first; for types with content of their own, a function from a table then
 * merges that content, and its answer is laid over the first result. Such a function may answer an
 * empty object, which leaves the merge by members as it is. Texts, mind maps and tables are each
 * handed to a merger of their own kind.
 */
import { type TLRichText, type TLShape, toRichText } from 'tldraw'
import { mergeMindMaps } from '../../shared/canvas/merge-mind-maps.ts'
import type { CanvasShapeProps } from '../../shared/canvas/shape-props.ts'
import type { PlainRecord } from '../../shared/canvas/snapshot.ts'
import { readMultiTableShapeDocument } from '../../shared/canvas/table-shape.ts'
import { mergeMembers, type Versions } from '../../shared/merge-lists.ts'
import { storableMultiTableDocument } from '../../shared/multi-table/index.ts'
import { membersOf } from '../../shared/unknown-values.ts'
import { keepMine, mergeTexts } from '../document/index.ts'
import { mergeTables } from '../multi-table/index.ts'

type Props = TLShape['props']

/** What becomes of a shape that two have changed: of a prop that both did, mine stands, or what can be put together of it. */
export function mergeProps(type: TLShape['type'], versions: Versions<Props>): Props {
  const merged = mergeMembers(versions)
  // Only the table's own keys count, so a type named like an inherited member, such as 'toString',
  // finds nothing.
  const mergeContent = Object.hasOwn(CONTENTS, type) ? CONTENTS[type as keyof typeof CONTENTS] : undefined
  return mergeContent ? ({ ...merged, ...mergeContent(versions as Versions<never>) } as Props) : merged
}

/**
 * Keyed by shape type. Each function answers just the props that it has merged, as they replace
 * those members in the result.
 */
const CONTENTS = {
  arrow: mergeRichText,

  blocknote({ base, mine, theirs }: Versions<CanvasShapeProps['blocknote']>) {
    if (base.markdown === undefined || mine.markdown === undefined || theirs.markdown === undefined) return {}
    const markdown = mergeTexts(base.markdown, mine.markdown, theirs.markdown, keepMine)
    // The blocks follow from a text that neither has written.
    const { document = null } = [mine, theirs].find(one => one.markdown === markdown) ?? {}
    // If the merged text is exactly one side's, that side's document still fits it, mine being
    // tried first. For a text that is new to both, the document is null.
    return { document, markdown }
  },

  geo: mergeRichText,

  'mind-elixir'({ base, mine, theirs }: Versions<CanvasShapeProps['mind-elixir']>) {
    return { data: mergeMindMaps({ base: base.data, mine: mine.data, theirs: theirs.data }) }
  },

  'multi-table'({ base, mine, theirs }: Versions<CanvasShapeProps['multi-table']>) {
    // If one side left the document alone, the other's is taken whole, without being read. This
    // compares identity, so an equal copy goes on to the full merge.
    if (mine.document === base.document) return { document: theirs.document }
    if (theirs.document === base.document) return { document: mine.document }
    const [old, own, other] = [base, mine, theirs].map(({ document }) =>
      readMultiTableShapeDocument(document),
    )
    // A single version that can't be read rules out a merge, and mine stays untouched.
    if ([old, own, other].some(reading => reading!.loadError)) return { document: mine.document }
    const merged = mergeTables({ base: old!.document, mine: own!.document, theirs: other!.document })
    // The round trip through JSON leaves plain data, without members that are undefined.
    return { document: JSON.parse(JSON.stringify(storableMultiTableDocument(merged))) }
  },

  note: mergeRichText,

  text: mergeRichText,
}

/** Formatted words stay as I have them. */
function mergeRichText({ base, mine, theirs }: Versions<{ richText: TLRichText }>) {
  const [old, own, other] = [base, mine, theirs].map(({ richText }) => plainText(richText))
  // Both sides must have plain words that differ from the base. If one has only changed the
  // formatting, or has marks in its text, the merge by members stands.
  const isChanged = [own, other].every(text => text !== undefined && text !== old)
  if (old === undefined || !isChanged) return {}
  return { richText: toRichText(mergeWords({ base: old, mine: own!, theirs: other! })) }
}

/** Nothing for a text that is more than lines of words. */
function plainText({ content }: TLRichText): string | undefined {
  const lines = content.map(line => membersOf(line))
  // An empty paragraph has no content, and so becomes an empty line instead of an error.
  const wordsIn = ({ content }: PlainRecord) => (Array.isArray(content) ? content.map(membersOf) : [])
  // One heading, list or marked word is enough to make the whole text not plain. Even an empty
  // list of marks counts as marks.
  const isPlain = lines.every(
    line => line.type === 'paragraph' && wordsIn(line).every(({ marks, type }) => type === 'text' && !marks),
  )
  return isPlain
    ? lines
        .map(line =>
          wordsIn(line)
            .map(({ text }) => text)
            .join(''),
        )
        .join('\n')
    : undefined
}

/** The words of a shape. Where two have written different ones, they stand below each other. */
function mergeWords({ base, mine, theirs }: Versions<string>): string {
  const merged = mergeTexts(base, mine, theirs, keepMine)
  // A blank line in the merged text is kept only if one of the three had one. Otherwise
  // 'Roof\n\nWall' becomes 'Roof\nWall', so the shape gets no empty paragraph between the two.
  return [base, mine, theirs].some(text => text.includes('\n\n')) ? merged : merged.replaceAll('\n\n', '\n')
}
