/** A file name, cut to what the window takes. */
const MAX_FILE_NAME = 512

/**
 * Shows a picture of this page large, in a window over it. That window can't read what only this page may: such a
 * picture travels along.
 */
export async function openImagePreview(filename: string, url: string): Promise<void> {
  try {
    const readable = /^(?:data|corvana-asset):/.test(url) ? url : await dataUrlOf(url)
    await window.browser.openImagePreview({
      filename: filename.slice(0, MAX_FILE_NAME),
      kind: 'attachment',
      url: readable,
    })
  } catch (error) {
    console.warn('The picture could not be shown large.', error)
  }
}

async function dataUrlOf(url: string): Promise<string> {
  const response = await fetch(url)
  if (!response.ok) throw new Error('The picture is no longer available.')
  const reader = new FileReader()
  const done = new Promise<string>((resolve, reject) => {
    reader.onload = () => resolve(reader.result as string)
    reader.onerror = () => reject(reader.error)
  })
  reader.readAsDataURL(await response.blob())
  return done
}
