import { expect, it } from 'vitest'
import { KeptPictures } from './kept-pictures.ts'

it('a picture that is on many pages is written once', () => {
  const pictures = new KeptPictures()
  const [logo, ground] = ['a logo', 'a background'].map(content => {
    const kept = pictures.keep(new TextEncoder().encode(content))
    return `data:image/png;base64,${btoa(String.fromCharCode(...kept))}`
  })
  const page = `<img src="${logo}"><div style="background-image: url('${ground}')"></div>`
  const shown = pictures.restore(`${page.repeat(3)}<image href="${logo}"></image>`)
  // Once for all pages, and once where it is drawn by other means.
  expect(shown.split(btoa('a logo'))).toHaveLength(3)
  expect(shown.split(btoa('a background'))).toHaveLength(2)
  expect(shown).not.toContain(logo)
  const [, name] = /<img class="([^"]+)">/.exec(shown)!
  expect(shown).toContain(`img.${name}{content:var(--${name})}`)
})
