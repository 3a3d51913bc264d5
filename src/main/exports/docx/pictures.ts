/*
 * Describes a loaded picture by its bytes, type and size, and makes the run that shows it, named
 * "Image" if nameless.
 */
import { ImageRun } from 'docx'

export interface LoadedImage {
  data: Uint8Array
  height: number
  type: 'jpg' | 'png'
  width: number
}

export type LoadedImages = ReadonlyMap<string, LoadedImage>

export const pictureRun = ({ data, height, type, width }: LoadedImage, name: string) =>
  new ImageRun({
    altText: { description: name, name: name || 'Image', title: name },
    data,
    transformation: { height, width },
    type,
  })
