import { readFileSync } from 'node:fs'
import { refuseTheRest } from './unavailable.ts'

export class NativeImage {
  constructor(private readonly bytes: Buffer) {}
  isEmpty = (): boolean => this.bytes.length === 0
  toPNG = (): Buffer => this.bytes
  toDataURL = (): string => `data:image/png;base64,${this.bytes.toString('base64')}`
  /** Read from the picture's own header; other kinds than PNG have no size here. */
  getSize(): { width: number; height: number } {
    if (this.bytes.toString('latin1', 1, 4) !== 'PNG') return { width: 0, height: 0 }
    return { width: this.bytes.readUInt32BE(16), height: this.bytes.readUInt32BE(20) }
  }
  setTemplateImage(): void {}
}
refuseTheRest(NativeImage)

export const nativeImage = {
  createEmpty: () => new NativeImage(Buffer.alloc(0)),
  createFromBuffer: (bytes: Buffer) => new NativeImage(bytes),
  createFromDataURL: (address: string) =>
    new NativeImage(Buffer.from(address.slice(address.indexOf(',') + 1), 'base64')),
  createFromPath(file: string) {
    try {
      return new NativeImage(readFileSync(file))
    } catch {
      // As on Electron, a missing file gives an empty image.
      return new NativeImage(Buffer.alloc(0))
    }
  },
}
