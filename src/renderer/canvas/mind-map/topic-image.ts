interface Size {
  height: number
  width: number
}

const IMAGE_BOX: Size = { height: 120, width: 160 }

/** As large as it is, or as fits into a topic. */
export function fitTopicImage({ height, width }: Size): Size {
  const scale = Math.min(IMAGE_BOX.width / width, IMAGE_BOX.height / height, 1)
  const scaled = (length: number) => Math.max(1, Math.round(length * scale))
  return { height: scaled(height), width: scaled(width) }
}

/** The picture in a file as an address that holds all of it. */
export async function readTopicImage(file: Blob): Promise<Size & { url: string }> {
  const url = await readDataUrl(file)
  const image = new Image()
  image.src = url
  try {
    await image.decode()
  } catch (cause) {
    throw new Error('Unable to load image.', { cause })
  }
  return { height: image.naturalHeight, url, width: image.naturalWidth }
}

function readDataUrl(file: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(String(reader.result))
    reader.onerror = () => reject(new Error('Unable to read image file.'))
    reader.readAsDataURL(file)
  })
}
