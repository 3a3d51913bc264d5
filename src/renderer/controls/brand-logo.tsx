/*
 * Reads one path and its view box out of the raw SVG text, once, while the module loads, and draws
 * them again as an inline SVG. An asset that can't be read therefore throws on import, before
 * anything is rendered.
 */
import type { ComponentProps } from 'react'
import BRAND_LOGO_SVG from '../../assets/brand-logo.svg?raw'

export interface LogoGeometry {
  path: string
  /** x, y, width and height. */
  viewBox: [number, number, number, number]
}

export function parseLogoGeometry(svg: string): LogoGeometry {
  const viewBox = /\bviewBox\s*=\s*(["'])(.*?)\1/s.exec(svg)?.[2]
  // The white space demanded before `d` keeps an `id` attribute from being taken for the path
  // data.
  const path = /<path\b[^>]*?\sd\s*=\s*(["'])(.*?)\1/s.exec(svg)?.[2]
  // A missing view box ends as `[0]`, since `Number('')` is 0, so `y` is undefined and the check
  // below refuses it.
  const [x, y, width, height, ...rest] = (viewBox ?? '').trim().split(/\s+/).map(Number)
  if (
    !path ||
    x === undefined ||
    y === undefined ||
    width === undefined ||
    height === undefined ||
    rest.length > 0 ||
    ![x, y, width, height].every(Number.isFinite) ||
    width <= 0 ||
    height <= 0
  ) {
    throw new Error('The Corvana Logo SVG does not contain usable geometry.')
  }
  return { path, viewBox: [x, y, width, height] }
}

const { path, viewBox } = parseLogoGeometry(BRAND_LOGO_SVG)

/** The application's mark, in the colour of the text around it. */
export function BrandLogo(props: ComponentProps<'svg'>) {
  return (
    <svg xmlns="http://www.w3.org/2000/svg" viewBox={viewBox.join(' ')} fill="none" role="img" {...props}>
      <title>Corvana</title>
      <path d={path} fill="currentColor" />
    </svg>
  )
}
