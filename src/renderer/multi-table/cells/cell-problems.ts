import { truncateWithEllipsis } from '../../../shared/chat-context/cut-text.ts'

/** What is told when a cell could not take what was typed. Whoever types without looking would miss it. */

const told = (text: string) => `“${truncateWithEllipsis(text.trim(), 40)}”`

export const notRead = (text: string, noun: string) => `${told(text)} is no ${noun}.`

export const notChosen = (text: string) => `${told(text)} is the beginning of several options.`

export const wasRounded = (text: string) =>
  `${told(text)} has too many digits for a number and lost some. A column of text keeps them.`

export const countOf = (count: number, noun: string) => `${count} ${noun}${count === 1 ? '' : 's'}`
