import { expect, it } from 'vitest'
import { serveFavicon } from './favicon-scheme.ts'

const ICON = 'https://site.example/icon.png?v=1'
const request = (icon: string) => ({ url: `corvana-favicon://icon/${encodeURIComponent(icon)}` })
const image = (body: BodyInit, headers: Record<string, string> = {}) =>
  new Response(body, { headers: { 'content-type': 'image/png', ...headers } })

it('answers the icon that the site has, for a while', async () => {
  const asked: string[] = []
  const response = await serveFavicon(request(ICON), async url => {
    asked.push(url)
    return image('icon')
  })
  expect(asked).toEqual([ICON])
  expect(await response.text()).toBe('icon')
  expect(response.headers.get('cache-control')).toBe('private, max-age=300')
})

it.each<[string, string, Response | Error]>([
  ['a file of this machine', 'file:///etc/passwd', image('')],
  ['a page instead of a picture', ICON, new Response('<html>', { headers: { 'content-type': 'text/html' } })],
  ['a picture without an end', ICON, image(new Uint8Array(1024 * 1024 + 1))],
  ['an announced size that is none', ICON, image('icon', { 'content-length': '1e3' })],
  ['a site that is down', ICON, new Error('down')],
])('has no icon for %s', async (_what, icon, answer) => {
  const response = await serveFavicon(request(icon), async () => {
    if (answer instanceof Error) throw answer
    return answer
  })
  expect(response.status).toBe(404)
})
