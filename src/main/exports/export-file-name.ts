/** The last part of a title that looks like a path, without what no file system takes. */
export function exportFileName(title: string): string {
  const name = title
    .split(/[\\/]/)
    .at(-1)!
    .replace(/\.(md|table)$/i, '')
    .replace(/[\u0000-\u001f:*?"<>|]/g, '_')
    .trim()
  return name || 'Export'
}
