import { expect, it } from 'vitest'
import { writePageNumbers } from './page-numbers.ts'
import { restoreText } from './word-text.ts'

const run = (content: string) => `<w:r>${content}</w:r>`
const text = (words: string) => `<w:t>${words}</w:t>`
const edge = (type: string) => `<w:fldChar w:fldCharType="${type}"/>`
const code = (name: string) => `<w:instrText>${name}</w:instrText>`

it('the pages of a document are counted, whatever number the file was saved with', () => {
  const runs = [
    run(text('Page ')),
    ...[run(edge('begin')), run(code(' PAGE ')), run(edge('separate')), run(text('7')), run(edge('end'))],
    run(text(' of ') + edge('begin') + code('NUMPAGES') + edge('end')),
    `<w:fldSimple w:instr=" PAGE ">${run(text('7'))}</w:fldSimple>`,
    run(`${text(', ')}${edge('begin')}${code('DATE')}${edge('separate')}${text('May')}${edge('end')}`),
  ]
  const footer = restoreText(`<w:ftr xmlns:w="urn:w">${runs.join('')}</w:ftr>`).replaceAll(/<[^>]+>/g, '')
  const pages = [0, 1].map(() => {
    const page = document.createElement('section')
    page.innerHTML = `<footer>${footer}</footer>`
    return page
  })
  writePageNumbers(pages)
  expect(pages.map(page => page.textContent)).toEqual(['Page 1 of 21, May', 'Page 2 of 22, May'])
})
