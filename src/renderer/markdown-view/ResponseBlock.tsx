import { memo, useContext, useEffect, useReducer, useRef } from 'react'
import { Block, type BlockProps, detectTextDirection } from 'streamdown'
import { AnswerTime, beginPart } from './reading-time.ts'

const RIGHT_TO_LEFT = /[\u0590-\u08FF\uFB1D-\uFDFF\uFE70-\uFEFF]/
/** Lines that begin with a letter and hold no mark of Markdown's. */
const SENTENCES = /^(?:\p{L}[^\n*_`[\]<\\~&@\u{E200}]*(?:\n|$))+$/u
const ADDRESS_BREAK_OR_FORMULA = /www\.|:\/\/|mailto:|xmpp:| {2}\n|\$\$/i

/** Most blocks are sentences without any marks: they are the same with the parser and without. */
export function isPlain(content: string): boolean {
  const text = content.trim()
  return SENTENCES.test(text) && !ADDRESS_BREAK_OR_FORMULA.test(text)
}

/** One block of a text. */
export const ResponseBlock = memo(
  function ResponseBlock(props: BlockProps) {
    const { animatePlugin, content, index } = props
    const time = useContext(AnswerTime)
    const [turn, drawAgain] = useReducer((turn: number) => turn + 1, 0)
    useEffect(() => time.readLater(index, drawAgain))
    // Else its paragraph would make way for another one as the words stop fading in, and what is read would lose its place.
    const isParsed = useRef(false)
    isParsed.current ||= animatePlugin != null || !isPlain(content)
    if (isParsed.current && time.isOver(index)) return <p data-as-written="">{content}</p>
    beginPart(time, index)
    const dir = RIGHT_TO_LEFT.test(content) ? detectTextDirection(content) : undefined
    return isParsed.current ? <Block {...props} key={turn} dir={dir} /> : <p dir={dir}>{content.trim()}</p>
  },
  // The plug-in that fades words in goes as the answer ends. They stay the same elements, and so what is selected is kept.
  (before, after) =>
    before.content === after.content &&
    before.isIncomplete === after.isIncomplete &&
    before.remarkPlugins === after.remarkPlugins,
)
