/*
 * Feeds markup and styles to the sanitizers and compares the exact text that is left, so spaces
 * beside a removed span count too. The later cases go through the page builder and the text
 * reader. One of them measures time, because both search a large text for ends that may be
 * missing.
 */
import { expect, it } from 'vitest'
import {
  buildDomComponentPage,
  domComponentText,
  sanitizeDomComponentCss,
  sanitizeDomComponentHtml,
} from './designed-page.ts'

it.each([
  ['<button ONCLICK="go()">', '<button ONCLICK="go()">'],
  ['<img src="a.png" onerror="go(\'x\')" alt="">', '<img src="a.png" alt="">'],
  ["<img\nonload = 'go()'>", '<img>'],
  ['<img onerror=go()>', '<img>'],
  [
    '<p>Based on trust = faith</p><script>on()</script>',
    '<p>Based on trust = faith</p><script>on()</script>',
  ],
])('keeps of %s only handlers that answer the user', (html, kept) => {
  expect(sanitizeDomComponentHtml(html)).toBe(kept)
})

it.each([
  ['@import url("a.css"); p { color: red }', ' p { color: red }'],
  ['p { color: red } @IMPORT "a.css"', 'p { color: red } @IMPORT "a.css"'],
  ['p { background: URL( javascript:go() ); }', 'p { background:  ); }'],
  ['p { width: expression (1 + 1); }', 'p { width: ; }'],
])('takes out of %s what loads or runs', (css, kept) => {
  expect(sanitizeDomComponentCss(css)).toBe(kept)
})

it.each(['@import ', 'expression(', 'url(javascript:', 'url ', '<', " onload='", ' onx ', ' on'])(
  'reads a megabyte of %j at once',
  part => {
    // `repeat` drops the fraction of its count, so nine characters are repeated 133,333 times.
    const text = part.repeat(1_200_000 / part.length)
    const begun = performance.now()
    buildDomComponentPage({ css: text, html: text, title: '' })
    domComponentText({ html: text, title: '' })
    // With a wait for each beginning it would be minutes.
    expect(performance.now() - begun).toBeLessThan(4000)
  },
)

it('shows a title as text, and reads as its title and words', () => {
  const page = { css: '', html: '<h1>Two words</h1>', title: 'A & <b>' }
  expect(buildDomComponentPage(page)).toContain('<title>A &amp; &lt;b&gt;</title>')
  expect(domComponentText(page)).toBe('A & <b>\n Two words ')
})
