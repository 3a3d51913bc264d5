/** A colour as people look for one: which hue, how strong, how bright. */
export interface HsvColor {
  /** 0 to 360 degrees. */
  hue: number
  /** 0 to 100 percent. */
  saturation: number
  /** 0 to 100 percent. */
  brightness: number
}

/** From a colour of the form `#rrggbb`. */
export function hexToHsv(color: string): HsvColor {
  // The starts 1, 3 and 5 skip the # and cut out one pair of digits each, scaled from 0 to 255
  // down to 0 to 1.
  const [red = 0, green = 0, blue = 0] = [1, 3, 5].map(
    start => Number.parseInt(color.slice(start, start + 2), 16) / 255,
  )
  const max = Math.max(red, green, blue)
  const delta = max - Math.min(red, green, blue)
  // Greys stay at 0: their delta is 0, and dividing by it would give no hue.
  let sector = 0
  if (delta > 0 && max === red) sector = ((green - blue) / delta) % 6
  else if (delta > 0 && max === green) sector = (blue - red) / delta + 2
  else if (delta > 0) sector = (red - green) / delta + 4
  // A red that leans to blue has a negative sector. For #ff0080 it is about -0.5, so -30 + 360
  // gives a hue of 330.
  return {
    hue: (sector * 60 + 360) % 360,
    saturation: max === 0 ? 0 : (delta / max) * 100,
    brightness: max * 100,
  }
}

export function hsvToHex({ brightness, hue, saturation }: HsvColor): string {
  const value = brightness / 100
  const chroma = value * (saturation / 100)
  // The remainder brings a hue of 360 back to sector 0; without it, there would be no row for
  // sector 6 below.
  const sector = (hue / 60) % 6
  // The middle channel rises and falls between 0 and chroma: at hue 30, sector 0.5, it is half of
  // chroma.
  const x = chroma * (1 - Math.abs((sector % 2) - 1))
  const sectors = [
    [chroma, x, 0],
    [x, chroma, 0],
    [0, chroma, x],
    [0, x, chroma],
    [x, 0, chroma],
    [chroma, 0, x],
  ]
  const channels = sectors[Math.floor(sector)] ?? []
  // Adding value - chroma lifts all three channels alike, so that the largest equals value. The
  // padding keeps a small channel such as 5 at two digits, 05.
  const digits = channels.map(channel =>
    Math.round((channel + value - chroma) * 255)
      .toString(16)
      .padStart(2, '0'),
  )
  return `#${digits.join('')}`
}
