/** Stands in text that its box shrinks. No text has it. */
export const SHRINKS = '\ufdd3'

/** Of the size of letters: how much a letter takes of its line, and a line of its box. */
const [WIDTH, HEIGHT] = [0.55, 1.2]
const PIXELS_PER_POINT = 96 / 72

/** A text as the kit draws it: its place, the size of its letters, and they themselves. */
const TEXT =
  /(<div style="[^"]*top: (-?[\d.]+)px;\s*width: ([1-9][\d.]*)px;\s*height: ([\d.]+)px;[^"]*font-size: )([\d.]+)(pt;[^"]*white-space: pre-wrap;[^"]*">)(.*?)(?=<\/div>\n)/gs

/** How many letters lie in each line. Chinese ones are twice as wide. */
const lengthsOf = (content: string) =>
  content.split(/<br>|<\/(?:div|li)>/).map(line => {
    const letters = line.replaceAll(/<[^>]*>|&\w+(?=;)/g, '')
    return letters.length + (letters.match(/[\u2e80-\ud7ff\uff00-\uffef]/g)?.length ?? 0)
  })

/**
 * Makes text smaller that is larger than its box, if that shrinks it, or would run out of the slide. Programs that make
 * slides leave it to whoever opens them.
 */
export function fitText(slide: string, slideHeight: number): string {
  const fitted = slide.replace(
    TEXT,
    (_, before: string, ...[top, width, height, size, style = '', content = '']) => {
      // Without a height it grows with its text.
      const room = (content.includes(SHRINKS) && Number(height)) || slideHeight - Number(top)
      const lengths = lengthsOf(content)
      const heightAt = (points: number) => {
        const letter = points * PIXELS_PER_POINT
        const lines = lengths.map(length => Math.ceil((length * letter * WIDTH) / Number(width)))
        return lines.reduce((sum, count) => sum + count, 0) * letter * HEIGHT
      }
      let points = Number(size)
      while (points > 8 && heightAt(points) > room) points *= 0.95
      return before + points + style + content
    },
  )
  return fitted.replaceAll(SHRINKS, '')
}
