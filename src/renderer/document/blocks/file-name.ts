import { isSupportedMediaUrl } from '../../../shared/document/index.ts'

/** A name in two parts: the end stays seen where the name is too long for its place. */
export function splitFileName(name: string): { extension: string; stem: string } {
  const dot = name.lastIndexOf('.')
  if (dot > 0) return { extension: name.slice(dot), stem: name.slice(0, dot) }
  const characters = [...name]
  const count = characters.length - Math.min(6, Math.floor(characters.length / 2))
  return { extension: characters.slice(count).join(''), stem: characters.slice(0, count).join('') }
}

export function isPdfFile({ name, url }: { name: string; url: string }): boolean {
  if (!url || !isSupportedMediaUrl(url)) return false
  const isPdf = (text: string) => /\.pdf$/i.test(text)
  return isPdf(name) || (URL.canParse(url) && isPdf(new URL(url).pathname))
}
