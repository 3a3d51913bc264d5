import { createExtension } from '@blocknote/core'
import { type EditorState, Plugin, TextSelection, type Transaction } from 'prosemirror-state'
import { EMAIL_ADDRESS, isAllowedLinkAddress } from './blocks/link-address.ts'

interface TypedLink {
  end: number
  href: string
  start: number
}

function addressOf(text: string): string | undefined {
  if (/^www\.[^\s./]+\.[^\s.]/i.test(text)) return `https://${text}`
  // Names of programs have brackets, as in "a[bot]@b.c". Nobody else takes those for addresses.
  if (EMAIL_ADDRESS.test(text) && !/[[\]]/.test(text)) return `mailto:${text}`
  const isWhole = /^(?:[a-z][a-z\d+.-]+:\/\/|mailto:)[^\s/]/i.test(text) && URL.canParse(text)
  return isWhole && isAllowedLinkAddress(text) ? text : undefined
}

/**
 * The link that a word becomes by itself. It has to say that it is one: "README.md" and "e.g.it" could be hosts, too, and
 * would lead to a stranger's page.
 */
export function typedLink(word: string): TypedLink | undefined {
  const start = /^[([{<"'“‘«]*/.exec(word)![0].length
  // What ends the sentence is no part of it, nor is a bracket that was opened in front of it.
  const outside = new Set('.,;:!?>"\'”’»')
  for (const [opening, closing] of ['()', '[]', '{}'])
    if (!word.includes(opening!, start)) outside.add(closing!)
  let end = word.length
  while (end > start && outside.has(word[end - 1]!)) end--
  const href = addressOf(word.slice(start, end))
  return href === undefined ? undefined : { end, href, start }
}

/** Makes the word in front of the cursor a link, if it is an address. */
function linkWord({ doc, schema, selection, tr }: EditorState): Transaction | undefined {
  if (!(selection instanceof TextSelection) || !selection.empty) return undefined
  const { $from } = selection
  if ($from.parent.type.spec.code) return undefined
  const text = $from.parent.textBetween(0, $from.parentOffset, undefined, ' ')
  const word = /(?<!\S)\S*$/.exec(text)![0]
  const link = typedLink(word)
  if (!link) return undefined
  const wordStart = $from.pos - word.length
  const [from, to] = [wordStart + link.start, wordStart + link.end]
  const { code, link: type } = schema.marks
  if (doc.rangeHasMark(from, to, type!) || doc.rangeHasMark(from, to, code!)) return undefined
  return tr.addMark(from, to, type!.create({ href: link.href }))
}

/** An address becomes a link with the blank or the line end behind it. */
export const typedLinks = createExtension(() => ({
  key: 'typedLinks',
  prosemirrorPlugins: [
    new Plugin({
      // The kit's own way, which also takes what was read from a file.
      filterTransaction(transaction) {
        transaction.setMeta('preventAutolink', true)
        return true
      },
      props: {
        handleKeyDown(view, { isComposing, key }) {
          const linked = key === 'Enter' && !isComposing ? linkWord(view.state) : undefined
          if (linked) view.dispatch(linked)
          return false
        },
        handleTextInput(view, from, to, text) {
          const linked = from === to && /^\s$/.test(text) ? linkWord(view.state) : undefined
          if (linked) view.dispatch(linked.insertText(text, from))
          return linked !== undefined
        },
        handlePaste({ dispatch, state }, _, slice) {
          const word = slice.content.textBetween(0, slice.content.size, ' ')
          // What is selected becomes a link to an address. The kit would take any word with a dot for one.
          const isWord = word.includes('.') && !/\s/.test(word) && !typedLink(word)
          if (!isWord || state.selection.empty || !(state.selection instanceof TextSelection)) return false
          dispatch(state.tr.replaceSelection(slice).scrollIntoView().setMeta('paste', true))
          return true
        },
      },
    }),
  ],
  runsBefore: ['default'],
}))
