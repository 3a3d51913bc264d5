/*
 * Turns the language line and text of a fenced code block into document blocks. Readings are tried
 * in order: a stored block, then a gallery, which gives one image per column, and last an ordinary
 * code block. A reading that answers undefined hands the text on, so data that can't be understood
 * stays visible as code. Blocks are made with the `make` of the reader's context.
 */
import { parseMultiTableDocument, serializeMultiTableDocument } from '../../../shared/multi-table/index.ts'
import { isRecord } from '../../../shared/unknown-values.ts'
import { fenceOfLanguage } from '../blocks/block-kinds.ts'
import {
  type BlockMaker,
  type BlockRecord,
  type BlockSchemaSource,
  toInlineItems,
} from '../blocks/block-record.ts'
import { canonicalCodeLanguage, DISPLAY_MATH_LANGUAGE } from '../blocks/code-languages.ts'
import { readFencePayload } from '../blocks/fence-payload.ts'
import { readGalleryDocument } from '../blocks/gallery.ts'
import { linkPreviewDisplay, parseLinkPreviewJson, toLinkPreviewProps } from '../blocks/link-preview.ts'
import type { ReaderContext } from './reader-context.ts'

/** Reads a code block: real code, or one of the blocks that are stored as such. */
export function readCode(info: string, text: string, { make, source }: ReaderContext): BlockRecord[] {
  // What follows the language, such as a file name, is for other programs.
  const language = info.trim().split(/\s/, 1)[0]!
  const block = readStoredBlock(language, text, source, make)
  if (block) return [block]
  if (language === 'gallery') {
    const { columns } = readGalleryDocument(text)
    // A gallery without columns falls through and is kept as code.
    if (columns.length > 0) {
      // An empty id adds nothing to the spread, so it can't overwrite what `make` gave.
      return columns.map(({ block: { id, props } }) => ({ ...make('image', props), ...(id && { id }) }))
    }
  }
  const isDisplayMath = language === DISPLAY_MATH_LANGUAGE
  const props = {
    language: isDisplayMath ? 'latex' : canonicalCodeLanguage(language || 'text'),
    displayMath: isDisplayMath,
  }
  return [make('codeBlock', props, toInlineItems(text))]
}

function readStoredBlock(
  language: string,
  text: string,
  source: BlockSchemaSource,
  make: BlockMaker,
): BlockRecord | undefined {
  // A fence that holds blocks keeps its own reader, even if its text begins like a toggle's
  // payload.
  const fence = fenceOfLanguage(language)
  // Toggles are known by their text, too.
  const isToggle = !fence?.holdsBlocks && text.trimStart().startsWith('%7B%22')
  // The prefix is a percent-encoded '{"'. The answer is final here: if the payload can't be read,
  // neither the fence nor the JSON reader is tried.
  if (isToggle) return readFencePayload(text, 'toggleListItem', source, make)
  return fence ? fence.read(text, { make, source }) : readJsonBlock(text, make)
}

/** Agents write tables and link previews into code blocks of any language; their keys tell them. */
function readJsonBlock(text: string, make: BlockMaker): BlockRecord | undefined {
  // Spares ordinary code the attempt to parse it.
  if (!/^\s*\{/.test(text)) return undefined
  let value: unknown
  try {
    value = JSON.parse(text)
  } catch {
    return undefined
  }
  if (!isRecord(value)) return undefined
  // Both keys must be there, whatever their values; the strict parser then decides, and undefined
  // lets the table check follow.
  if ('display' in value && 'showPasteAsMenu' in value) {
    const strict = parseLinkPreviewJson(text)
    const props = strict && toLinkPreviewProps({ ...strict, display: linkPreviewDisplay(value.display) })
    if (props) return make('linkPreview', { ...props, showPasteAsMenu: false })
  }
  if (Array.isArray(value.fields) && Array.isArray(value.rows) && typeof value.version === 'number') {
    const outcome = parseMultiTableDocument(text)
    if (outcome.kind !== 'invalid') {
      return make('multiTable', { document: serializeMultiTableDocument(outcome.document) })
    }
  }
  return undefined
}
