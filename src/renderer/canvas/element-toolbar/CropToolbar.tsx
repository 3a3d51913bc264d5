import { DefaultImageToolbar, useEditor, useValue } from 'tldraw'

/** The kit's tools for cropping. Everything else that can be done with a picture stands in the bar over it. */
export function CropToolbar() {
  const editor = useEditor()
  const isCropping = useValue('is cropping', () => editor.isIn('select.crop'), [editor])
  return isCropping && <DefaultImageToolbar />
}
