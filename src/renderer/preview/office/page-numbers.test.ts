import { expect, it } from 'vitest'
import { markPageNumbers, writePageNumbers } from './page-numbers.ts'

const run = (text: string) => ({ children: [{ text, type: 'text' }], type: 'run' })
const field = (...children: object[]) => ({ children, fieldRun: true, type: 'run' })
const char = (charType: string) => ({ charType })

it('the pages of a document are counted, whatever number the file was saved with', () => {
  const line = {
    children: [
      run('Page '),
      ...[
        field(char('begin')),
        field({ text: ' PAGE ' }),
        field(char('separate')),
        run('7'),
        field(char('end')),
      ],
      run(' of '),
      field(char('begin'), { text: 'NUMPAGES' }, char('separate'), char('end')),
      run(', '),
      ...[
        field(char('begin')),
        field({ text: 'DATE' }),
        field(char('separate')),
        run('May'),
        field(char('end')),
      ],
    ],
  }
  markPageNumbers({ children: [line] })
  const shown = line.children.filter(child => !('fieldRun' in child && child.fieldRun))
  const text = shown.map(({ children: [first] }) => (first as { text: string }).text).join('')
  const pages = [0, 1].map(() => {
    const page = document.createElement('section')
    page.innerHTML = `<footer>${text}</footer>`
    return page
  })
  writePageNumbers(pages)
  expect(pages.map(page => page.textContent)).toEqual(['Page 1 of 2, May', 'Page 2 of 2, May'])
})
