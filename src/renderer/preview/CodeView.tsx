/*
 * Shows a file's text in a read-only CodeMirror editor with line numbers, search and colours. A
 * layout effect builds the editor for a name and destroys it again; a second effect brings in the
 * text through showText. They meet in the `view` ref, and the grammar's colours come later, when
 * it has loaded.
 */
import { HighlightStyle, LanguageDescription, syntaxHighlighting } from '@codemirror/language'
import { languages } from '@codemirror/language-data'
import { search, searchKeymap } from '@codemirror/search'
import { Compartment, EditorState } from '@codemirror/state'
import { keymap, lineNumbers } from '@codemirror/view'
import { tags } from '@lezer/highlight'
import { EditorView, minimalSetup } from 'codemirror'
import { useEffect, useLayoutEffect, useRef } from 'react'
import { changedPart } from '../../shared/changed-part.ts'
import { useReadingPlace } from './reading-place.ts'

/** The text of a file, to read, search and copy. */
export function CodeView({ name, text }: { name: string; text: string }) {
  // React renders this element empty; what is inside it belongs to CodeMirror.
  const host = useRef<HTMLDivElement>(null)
  const view = useRef<EditorView>(undefined)
  const content = useRef<HTMLElement>(null)

  // Its text is there before it is told of.
  useLayoutEffect(() => {
    // A slot in the editor's configuration, empty at first. The loaded grammar is put into it
    // without building the editor anew.
    const language = new Compartment()
    // Begins with an empty document. readOnly holds off editing, but the content can still take
    // the focus, so the caret, selection and search keys work.
    const shown = new EditorView({
      extensions: [
        minimalSetup,
        EditorState.readOnly.of(true),
        EditorView.contentAttributes.of({ 'aria-label': name, 'aria-readonly': 'true' }),
        EditorView.lineWrapping,
        lineNumbers(),
        search({ top: true }),
        keymap.of(searchKeymap),
        syntaxHighlighting(codeColors),
        look,
        language.of([]),
      ],
      parent: host.current!,
    })
    // The grammar's loading compares its editor with this one, so a grammar that comes too late is
    // not sent to an editor already destroyed.
    view.current = shown
    content.current = shown.contentDOM
    // The text shows at once and takes its colours when the grammar is there.
    LanguageDescription.matchFilename(languages, name)
      ?.load()
      .then(
        support => view.current === shown && shown.dispatch({ effects: language.reconfigure(support) }),
        error => console.warn('The colours of a language could not be loaded.', error),
      )
    return () => {
      view.current = undefined
      shown.destroy()
    }
  }, [name])
  useReadingPlace(content)

  // Layout effects run before this one in the same commit, so on mount the editor is there to take
  // the text.
  useEffect(() => {
    if (view.current) showText(view.current, text)
  }, [text])

  return <div ref={host} className="min-h-0 flex-1 select-text" />
}

/** Replaces only what differs, so that a reader keeps the place while somebody writes the file. */
function showText(view: EditorView, text: string): void {
  const before = view.state.doc.toString()
  // CodeMirror ends its lines with \n when it gives the document back. Without the same form here,
  // a file with \r\n would seem changed each time, and the offsets would not fit the document.
  const next = text.replace(/\r\n?/g, '\n')
  if (next === before) return
  // `start` counts in both texts, `oldEnd` in the old one and `end` in the new. When 'abXcd'
  // becomes 'abYYcd', 2, 3 and 4 replace the X with 'YY'.
  const { end, oldEnd, start } = changedPart(before, next)
  // readOnly doesn't stop a change that is dispatched from code.
  view.dispatch({ changes: { from: start, insert: next.slice(start, end), to: oldEnd } })
}

/**
 * This and codeColors stand below their use, which works because the effect reads them after the
 * module has run. The 100% height ties the editor to its host and not to the length of the text.
 */
const look = EditorView.theme({
  '&': { backgroundColor: 'var(--background)', color: 'var(--foreground)', fontSize: '13px', height: '100%' },
  '&.cm-focused': { outline: 'none' },
  '.cm-scroller': { fontFamily: 'var(--font-mono)', lineHeight: '1.55' },
  '.cm-content': { padding: '12px 0' },
  '.cm-line': { padding: '0 16px 0 8px' },
  '.cm-gutters': {
    backgroundColor: 'var(--background)',
    border: 'none',
    color: 'var(--muted-foreground)',
    paddingLeft: '8px',
  },
  '.cm-lineNumbers .cm-gutterElement': { minWidth: '3ch' },
  '.cm-panels': {
    backgroundColor: 'var(--background)',
    borderBottom: '1px solid var(--border)',
    color: 'var(--foreground)',
  },
  '.cm-panel.cm-search': { fontFamily: 'var(--font-sans)', padding: '6px 32px 6px 12px' },
  '.cm-panel.cm-search label': { fontSize: '12px' },
  '.cm-textfield, .cm-button': {
    backgroundColor: 'var(--background)',
    backgroundImage: 'none',
    border: '1px solid var(--input)',
    borderRadius: 'var(--radius-md)',
    color: 'var(--foreground)',
    fontSize: '12px',
    padding: '3px 8px',
  },
  '.cm-panel.cm-search [name=close]': { fontSize: '18px', right: '12px', top: '6px' },
})

/**
 * The browser picks one of the two by the color-scheme in force, so a change of theme needs no new
 * editor. The first pair below gives { color: 'light-dark(#6a737d, #8b949e)' }.
 */
const color = (light: string, dark: string) => ({ color: `light-dark(${light}, ${dark})` })

/**
 * The default colours in minimalSetup are a fallback and give way to this style. Headings,
 * emphasis and strong text set no colour and keep that of the text around them.
 */
const codeColors = HighlightStyle.define([
  { tag: [tags.comment, tags.meta], ...color('#6a737d', '#8b949e') },
  { tag: [tags.keyword, tags.modifier, tags.operatorKeyword, tags.tagName], ...color('#b3304a', '#ff8a80') },
  { tag: [tags.string, tags.special(tags.string), tags.regexp], ...color('#0a4a8f', '#a5d6ff') },
  {
    tag: [tags.number, tags.bool, tags.null, tags.atom, tags.unit, tags.color],
    ...color('#0062b8', '#79c0ff'),
  },
  {
    tag: [tags.function(tags.variableName), tags.function(tags.propertyName), tags.labelName],
    ...color('#6639ba', '#d2a8ff'),
  },
  { tag: [tags.typeName, tags.className, tags.namespace], ...color('#8a4600', '#ffb77a') },
  { tag: [tags.propertyName, tags.attributeName], ...color('#0b6b4f', '#7ee0b5') },
  { tag: tags.heading, fontWeight: '600' },
  { tag: tags.emphasis, fontStyle: 'italic' },
  { tag: tags.strong, fontWeight: '600' },
  { tag: tags.invalid, ...color('#b42318', '#f08379') },
])
