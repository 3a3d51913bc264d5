/*
 * Checks the pictures attached to a run and hands them over the IPC client to be stored in the
 * workspace. Each file is read as a data URL, cut down to its base64 part and given a media type;
 * the references that come back go into the agent's question, in the order of the answer.
 */
import { ipc } from '../../base/ipc.ts'

const MAX_IMAGES = 8

const FLOW_NODE_IMAGE_TYPES: Record<string, string> = {
  avif: 'image/avif',
  gif: 'image/gif',
  jpeg: 'image/jpeg',
  jpg: 'image/jpeg',
  png: 'image/png',
  svg: 'image/svg+xml',
  webp: 'image/webp',
}

export function checkImageCount(count: number): void {
  if (count > MAX_IMAGES)
    throw new Error(`A Flow Node run can include at most ${MAX_IMAGES} image attachments.`)
}

/** Keeps the pictures in the project, where the agent finds them. */
export async function materializeFlowNodeImages(
  files: readonly File[],
  workspacePath: string | undefined,
): Promise<string[]> {
  if (files.length === 0) return []
  if (workspacePath === undefined) throw new Error('Image attachments require an active project workspace.')
  // One unreadable file or unknown type rejects the whole batch, before anything is sent to be
  // stored.
  const images = await Promise.all(
    files.map(async file => ({
      contentBase64: (await readFileAsDataUrl(file)).replace(/^data:[^,]*;base64,/i, ''),
      fileName: file.name,
      mediaType: imageTypeOf(file),
    })),
  )
  const stored = await ipc.client.agent.materializeImageAttachments({ images, workspacePath })
  return stored.map(({ assetRef }) => assetRef)
}

function imageTypeOf({ name, type }: File): `image/${string}` {
  // The file's own type wins if it is in the table. Otherwise the ending decides: "Photo.JPG"
  // without a type gives image/jpeg. A name without a dot is looked up whole.
  const given = type.toLowerCase()
  const known = Object.values(FLOW_NODE_IMAGE_TYPES).includes(given)
    ? given
    : FLOW_NODE_IMAGE_TYPES[name.split('.').at(-1)!.toLowerCase()]
  if (!known) throw new Error('Flow Node image attachments must be AVIF, GIF, JPEG, PNG, SVG, or WebP.')
  return known as `image/${string}`
}

export function readFileAsDataUrl(file: File): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader()
    reader.onerror = () => reject(reader.error ?? new Error('Failed to read file'))
    reader.onload = () =>
      typeof reader.result === 'string' ? resolve(reader.result) : reject(new Error('Failed to read file'))
    reader.readAsDataURL(file)
  })
}
