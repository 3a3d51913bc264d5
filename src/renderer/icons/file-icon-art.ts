/**
 * The two-tone pictures of files, drawn on a 16 px square in the one colour word `currentColor`. Shapes of class
 * `bg` are the paler layer; they may get a colour of their own.
 */

const picture = (shapes: string, width = 16) =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="16" viewBox="0 0 ${width} 16" fill="none">${shapes}</svg>`

/**
 * SVG paints in document order, so this layer has to come first in a picture; put last, it would
 * lie over the details and tint them. The path data goes into the markup unescaped.
 */
const back = (d: string, opacity = 0.3) =>
  `<path class="bg" fill="currentColor" opacity="${opacity}" d="${d}"/>`
/**
 * One path can hold several closed shapes: the five boxes of docker are a single string.
 */
const fill = (d: string) => `<path class="fg" fill="currentColor" d="${d}"/>`
/**
 * The inside stays hollow because picture sets fill to none on the root and the path inherits it.
 * A stroke spreads half its width to either side: the bar M1 6h14 in lang-ruby, at width 1 with
 * round caps, covers 0.5 to 15.5 and so stays within the 16 units.
 */
const line = (d: string, width = 1.3) =>
  `<path class="fg-stroke" stroke="currentColor" stroke-width="${width}" stroke-linecap="round" stroke-linejoin="round" d="${d}"/>`

/**
 * A rounded square from 1 to 15 on both axes, which leaves a margin of one unit around it.
 */
const PLATE = 'M4 1h8a3 3 0 0 1 3 3v8a3 3 0 0 1-3 3H4a3 3 0 0 1-3-3V4a3 3 0 0 1 3-3z'
/**
 * A sheet from 3 to 13.5 across and 1 to 15 down. Its top right corner is cut along the slant from
 * (9.3, 1) to (13.5, 5).
 */
const PAGE = 'M4.5 1h4.8L13.5 5v8.5A1.5 1.5 0 0 1 12 15H4.5A1.5 1.5 0 0 1 3 13.5v-11A1.5 1.5 0 0 1 4.5 1z'
/**
 * Closing this path draws the same slant from (13.5, 5) back to (9.3, 1), so the fold fits the cut
 * in PAGE exactly. The two have to be changed together.
 */
const FOLD = 'M9.3 1v2.8A1.2 1.2 0 0 0 10.5 5h3z'
/**
 * Its points mirror each other around (8, 8): 0.8 and 15.2 down, 1.8 and 14.2 across. Whatever is
 * centred on 8 therefore sits in its middle.
 */
const HEXAGON = 'M8 .8l6.2 3.6v7.2L8 15.2l-6.2-3.6V4.4z'

const plate = (shapes: string) => picture(back(PLATE, 0.24) + shapes)
/**
 * With no shapes it gives the blank page used for file. The table picture starts from PAGE
 * directly and so has no fold.
 */
const page = (shapes = '') => picture(back(PAGE) + fill(FOLD) + shapes)
/**
 * Text in SVG stands on its baseline, so y is moved below the middle by 0.36 of the font size to
 * centre capitals by eye: size 7.5 gives 8 + 2.7 = 10.7. The text is not escaped, so a < or & in
 * it would break the markup.
 */
const letters = (text: string, size: number) =>
  `<text class="fg" fill="currentColor" x="8" y="${8 + size * 0.36}" text-anchor="middle" font-family="system-ui,sans-serif" font-size="${size}" font-weight="700">${text}</text>`
/**
 * The size is not fitted to the text, so longer labels must ask for a smaller one: single letters
 * use 9 or 10, pairs 7 or 7.5, and npm 5.5.
 */
const badge = (text: string, size = 7.5) => plate(letters(text, size))

/**
 * The large arc runs from the upper right round the left side to the lower right and leaves a gap
 * of 3.8 units, from y 6.1 to 9.9, which makes the C.
 */
const LANG_C = picture(back(HEXAGON) + line('M10.6 6.1A3.2 3.2 0 1 0 10.6 9.9', 1.6))

/**
 * The values are finished SVG markup, built once when the module loads, and not yet data URIs.
 * Using satisfies checks that they are strings but keeps the exact names in the type, which an
 * annotation as Record would lose. In react, one ellipse is turned by 0, 60 and 120 degrees around
 * the centre. The prettier picture passes a width of 15, which narrows both the image and its
 * viewBox.
 */
export const FILE_ICON_ART = {
  astro: picture(back('M3.5 12.5h9L11 15H5z', 0.5) + fill('M8 1l4.5 11c-2.6-1-6.4-1-9 0z')),
  babel: badge('B', 9),
  bash: plate(line('M4 5.5L6.5 8 4 10.5M8.5 10.5H12')),
  braces: picture(
    line('M6 2.5C3.8 2.5 5.3 7 3 8c2.3 1 .8 5.5 3 5.5M10 2.5c2.2 0 .7 4.5 3 5.5-2.3 1-.8 5.5-3 5.5', 1.4),
  ),
  browserslist: plate(line('M1.5 5.5h13M4 8.5h5M4 11h8')),
  bun: picture(
    back('M8 2.5c4 0 7 2.5 7 6S12 14 8 14s-7-2-7-5.5 3-6 7-6z') +
      line('M6.5 10.5c.8.9 2.2.900 3 0') +
      fill('M4.5 7.5h1.8v1.8H4.5zM9.7 7.5h1.8v1.8H9.7z'),
  ),
  docker: picture(
    back('M1 8.5h14c-.4 3.5-3 5.5-7 5.5s-6.6-2-7-5.5z', 0.4) +
      fill('M3 6h2v2H3zM5.5 6h2v2h-2zM8 6h2v2H8zM5.5 3.5h2v2h-2zM8 3.5h2v2H8z'),
  ),
  eslint: picture(
    back('M8 4.5l3 1.8v3.4L8 11.5 5 9.7V6.3z', 0.5) + line('M8 1.5l5.6 3.2v6.6L8 14.5l-5.6-3.2V4.7z'),
  ),
  file: page(),
  'file-table': picture(back(PAGE) + line('M5 7h6.5M5 9.5h6.5M5 12h6.5M8.2 7v5', 1)),
  'file-text': page(line('M5.5 7.5h5M5.5 9.7h5M5.5 11.9h3', 1.1)),
  font: picture(letters('Aa', 11)),
  git: picture(
    back('M8 1l7 7-7 7-7-7z') +
      line('M6 5v6M6 7.5c3 0 4 0 4-1.5') +
      fill('M5 4h2v2H5zM5 10h2v2H5zM9 4.5h2v2H9z'),
  ),
  graphql: picture(
    back('M8 3l4.5 7.8h-9z') +
      line('M8 2l5.2 3v6L8 14l-5.2-3V5z', 1) +
      fill('M7 1h2v2H7zM7 13h2v2H7zM12.2 4h2v2h-2zM12.2 10h2v2h-2zM1.8 4h2v2h-2zM1.8 10h2v2h-2z'),
  ),
  'lang-c': LANG_C,
  'lang-css': plate(line('M6.5 4.5l-1 7M10.5 4.5l-1 7M4.5 6.5h7.5M4 9.5h7.5')),
  'lang-go': badge('GO'),
  'lang-html': plate(line('M5.5 5.5L3 8l2.5 2.5M10.5 5.5L13 8l-2.5 2.5M9 4.5l-2 7')),
  'lang-javascript': badge('JS'),
  'lang-markdown': picture(
    back(
      'M2.5 3h11A1.5 1.5 0 0 1 15 4.5v7a1.5 1.5 0 0 1-1.5 1.5h-11A1.5 1.5 0 0 1 1 11.5v-7A1.5 1.5 0 0 1 2.5 3z',
    ) + line('M3.5 10V6l2 2.5 2-2.5v4M11.3 6v4M9.8 8.5l1.5 1.5 1.5-1.5', 1.1),
  ),
  'lang-python': picture(
    back(
      'M8 15c-2.8 0-3-1.2-3-2.5V10c0-1.5 1-2 2-2h3.5c1 0 1.5-.7 1.5-2V5h1.3C14.5 5 15 6.5 15 8.5s-.5 3-1.7 3H8.5v.7h3V13c0 1.3-1 2-3.5 2z',
      0.6,
    ) +
      fill(
        'M8 1c2.8 0 3 1.2 3 2.5V6c0 1.2-1 1.5-2 1.5H5.5C4.5 7.5 4 8.5 4 9.5V11H2.7C1.5 11 1 9.5 1 7.5s.5-3 1.7-3h4.8v-.7h-3V3c0-1.3 1-2 3.5-2z',
      ),
  ),
  'lang-ruby': picture(back('M4 2.5h8L15 6l-7 8.5L1 6z') + line('M1 6h14M5.5 6L8 14.5 10.5 6 8 2.5z', 1)),
  'lang-rust': picture(back(HEXAGON) + letters('R', 8)),
  'lang-swift': plate(
    fill(
      'M3 4.5c2.5 2.3 4.5 3.5 6 4.3C7.5 7.3 6.3 5.8 5.5 4.5 7.5 6.3 9.3 7.5 10.5 8c.3-1.3 0-2.7-.8-4 2.3 1.7 3.3 4 2.8 6.3.6.8.7 1.6.5 2.2-.6-.8-1.4-.8-2.2-.5C8 13 5 12 3 9.5c1.7 1 3.5 1.4 5 .8C6 9 4.3 7 3 4.5z',
    ),
  ),
  'lang-typescript': badge('TS'),
  nextjs: picture(back('M8 1a7 7 0 1 1 0 14A7 7 0 0 1 8 1z') + line('M5.8 11V5.2l5.4 7M10.3 5v4', 1.2)),
  npm: badge('npm', 5.5),
  postcss: picture(
    back('M8 4l3.8 6.5H4.2z', 0.5) + line('M8 1.5a6.5 6.5 0 1 1 0 13 6.5 6.5 0 0 1 0-13z', 1.1),
  ),
  prettier: picture(
    back('M1.5 4.5h4V6h-4zM8 7.5h5.5V9H8zM1.5 10.5H7V12H1.5z', 0.45) +
      fill('M1.5 1.5H9V3H1.5zM7 4.5h5V6H7zM1.5 7.5h5V9h-5zM8.5 10.5H11V12H8.5zM1.5 13.5h4V15h-4z'),
    15,
  ),
  react: picture(
    back('M8 5.5a2.5 2.5 0 1 1 0 5 2.5 2.5 0 0 1 0-5z', 0.35) +
      fill('M8 6.9a1.1 1.1 0 1 1 0 2.2 1.1 1.1 0 0 1 0-2.2z') +
      [0, 60, 120]
        .map(
          angle =>
            `<ellipse class="fg-stroke" cx="8" cy="8" rx="6.8" ry="2.6" transform="rotate(${angle} 8 8)" stroke="currentColor" stroke-width=".9"/>`,
        )
        .join(''),
  ),
  sass: badge('S', 10),
  server: picture(
    back(
      'M3 2h10a1.5 1.5 0 0 1 1.5 1.5v3H1.5v-3A1.5 1.5 0 0 1 3 2zM1.5 9.5h13v3A1.5 1.5 0 0 1 13 14H3a1.5 1.5 0 0 1-1.5-1.5z',
    ) + fill('M3.5 3.7h1.6v1.6H3.5zM3.5 10.7h1.6v1.6H3.5zM8 4h4.5v1H8zM8 11h4.5v1H8z'),
  ),
  stylelint: picture(back('M2 2l6 3 6-3-2 7-4 5-4-5z') + line('M5 6.5l3 1.5 3-1.5M8 8v5')),
  svelte: picture(
    back(PLATE, 0.24) +
      line('M11 5.5C10 3.5 7.5 3.7 6.2 4.8 4.5 6.2 5.5 8 8 8s3.5 1.8 1.8 3.2C8.5 12.3 6 12.5 5 10.5', 1.5),
  ),
  svgo: picture(back('M2 2h7v7H2z', 0.4) + line('M10 6.5a4 4 0 1 1 0 8 4 4 0 0 1 0-8z')),
  tailwind: picture(
    back(
      'M1 11c.7-2.7 2.2-4 4.5-4 3.5 0 3.8 2.6 5.5 3 1.2.3 2.2-.1 3-1.3-.7 2.7-2.2 4-4.5 4-3.5 0-3.8-2.6-5.5-3-1.2-.3-2.2.1-3 1.3z',
      0.55,
    ) +
      fill(
        'M2.5 6.5c.7-2.7 2.2-4 4.5-4 3.5 0 3.8 2.6 5.5 3 1.2.3 2.2-.1 3-1.3-.7 2.7-2.2 4-4.5 4-3.5 0-3.8-2.6-5.5-3-1.2-.3-2.2.1-3 1.3z',
      ),
  ),
  terraform: picture(
    back('M10.5 5.5l4-2.3v4.5l-4 2.3z', 0.5) +
      fill('M1.5 1.5l4 2.3v4.5l-4-2.3zM6 4l4 2.3v4.5L6 8.5zM6 9.5l4 2.3V16l-4-2.3z'),
  ),
  vite: picture(back('M1 3l7 12 7-12-7 1.3z') + fill('M9.5 1.5L5.5 8h2l-.5 4 4-6.5H9z')),
  vscode: picture(back('M11 1.5l3.5 1.5v10L11 14.5z', 0.5) + line('M11 3.5L3 10M11 12.5L3 6M11 2v12', 1.4)),
  vue: picture(
    back('M1 2.5h3.5L8 8.5l3.5-6H15L8 14.5z', 0.4) + fill('M4.5 2.5h2.3L8 4.7l1.2-2.2h2.3L8 8.5z'),
  ),
  wasm: badge('WA', 7),
  webpack: picture(
    back(HEXAGON) + line('M8 5l2.7 1.5v3L8 11 5.3 9.5v-3zM8 1.5V5M8 11v3.5M2.5 5l2.8 1.5M13.5 5l-2.8 1.5', 1),
  ),
  zig: badge('Z', 10),
} as const satisfies Record<string, string>

/**
 * Gives a data URI that can be used as an image source at once, unlike the raw markup above. The
 * colours are written out because an SVG loaded as an image does not take currentColor from the
 * page around it. Encoding turns the # of a colour into %23, so it cannot start a URL fragment.
 * The label has a fixed size of 4.6 on a band 14 units wide, so it has to stay short.
 */
const officePicture = (color: string, label: string) =>
  `data:image/svg+xml,${encodeURIComponent(
    `<svg xmlns="http://www.w3.org/2000/svg" width="16" height="16" viewBox="0 0 16 16"><path fill="#fff" stroke="#c4c4c8" stroke-width=".8" d="M4.5 1h5L13 4.5v9A1.5 1.5 0 0 1 11.5 15h-7A1.5 1.5 0 0 1 3 13.5v-11A1.5 1.5 0 0 1 4.5 1z"/><path fill="#dcdce0" d="M9.5 1L13 4.5h-2.5a1 1 0 0 1-1-1z"/><path stroke="#c4c4c8" stroke-width=".7" d="M5 3.5h3M5 5h3M5 6.5h6"/><rect x="1" y="8" width="14" height="5.5" rx="1" fill="${color}"/><text x="8" y="12.3" text-anchor="middle" font-family="system-ui,sans-serif" font-size="4.6" font-weight="700" fill="#fff">${label}</text></svg>`,
  )}`

/** Pictures of the office formats, in their own colours whatever the theme. */
export const OFFICE_PICTURES = {
  excel: officePicture('#1d7044', 'XLS'),
  pdf: officePicture('#c8321f', 'PDF'),
  powerpoint: officePicture('#c4481f', 'PPT'),
  word: officePicture('#2a5caa', 'DOC'),
} as const
