/**
 * Builds the file name under which an image is saved, from its given name and, where that has no
 * image extension, its media type.
 */
const IMAGE_EXTENSION = /\.(?:avif|bmp|gif|heic|jpe?g|png|svg|tiff?|webp)$/i

const EXTENSIONS: Record<string, string> = {
  'image/avif': '.avif',
  'image/bmp': '.bmp',
  'image/gif': '.gif',
  'image/heic': '.heic',
  'image/jpeg': '.jpg',
  'image/png': '.png',
  'image/svg+xml': '.svg',
  'image/tiff': '.tiff',
  'image/webp': '.webp',
}

const NAME_LIMIT = 100

/** A name that every file system takes, with an extension that an image viewer knows. */
export function imageDownloadName(fileName: string, mediaType: string | undefined): string {
  const name = fileName.replace(/[\u0000-\u001f\u007f\\/:*?"<>|]/g, '_').trim()
  const own = IMAGE_EXTENSION.exec(name)?.[0]
  const extension = own?.toLowerCase() ?? EXTENSIONS[mediaType ?? ''] ?? '.png'
  // 'a/b.PNG' ends as 'a_b.png'. A bare '.png' leaves no stem and ends as 'image.png'.
  const stem = (own ? name.slice(0, -own.length) : name).replace(/^\.+/, '')
  return (stem.slice(0, NAME_LIMIT - extension.length) || 'image') + extension
}
