/**
 * FNV-1a 64 over the text's UTF-16 code units, as 16 hexadecimal digits. It says whether a trailer still belongs
 * to the text above it. Two 32-bit halves, because BigInt takes 20 times as long on a long document.
 */
export function markdownDigest(text: string): string {
  let high = 0xcbf29ce4
  let low = 0x84222325
  for (let i = 0; i < text.length; i++) {
    low = (low ^ text.charCodeAt(i)) >>> 0
    // The prime is 2^40 + 0x1b3.
    const product = low * 0x1b3
    high = (high * 0x1b3 + Math.floor(product / 0x100000000) + low * 0x100) % 0x100000000
    low = product >>> 0
  }
  return high.toString(16).padStart(8, '0') + low.toString(16).padStart(8, '0')
}
