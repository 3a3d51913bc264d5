/*
 * Edits the image fill of a shape through the `FillEditor` it is handed, and keeps no copy of the
 * settings. Values flow down from `imageSettings` into the fit menu, the preview and the
 * scrubbers, and edits go back through `onChange` as partial changes with a text that names the
 * kind of edit. A new picture takes another path: `FillImageChooser` passes the file to
 * `onUploadImage` and holds only the progress and error of that upload.
 */
import { ImagePlusIcon, RotateCwIcon } from 'lucide-react'
import { useRef, useState } from 'react'
import { imageAdjustmentsCss } from '../../../shared/canvas/fill-model.ts'
import { Button } from '../../controls/button.tsx'
import { useAssetUrl } from '../fills/use-asset-url.ts'
import type { FillEditor } from './CanvasColorPicker.tsx'
import { OptionSelect } from './OptionSelect.tsx'
import { IMAGE_ADJUSTMENTS, IMAGE_FIT_OPTIONS, imageFitToBackgroundSize } from './style-options.ts'
import { ValueScrubber } from './ValueScrubber.tsx'

/** The picture that fills a shape: which one, how it lies in the shape, and its light and colours. */
export function ImageFillEditor({ fill }: { fill: FillEditor }) {
  // Settings are read by short keys such as `exposure`, but written under their prop names such as
  // `fillImageExposure`; `IMAGE_ADJUSTMENTS` pairs the two.
  const { imageSettings: settings, onChange } = fill
  // While this is empty the preview is left out, but the other controls stay usable.
  const url = useAssetUrl(fill.fill.imageAssetId)
  return (
    <>
      <div className="flex items-center gap-1.5">
        <OptionSelect
          label="Image fill mode"
          options={IMAGE_FIT_OPTIONS}
          value={settings.fit}
          onChange={fillImageFit => onChange({ fillImageFit }, 'fill-image-fit')}
        />
        <Button
          aria-label="Rotate image 90°"
          size="icon-sm"
          title="Rotate image 90°"
          variant="ghost"
          onClick={() => onChange({ fillImageRotation: settings.rotation + 90 }, 'fill-image-rotation')}
        >
          <RotateCwIcon aria-hidden />
        </Button>
      </div>
      {url && (
        <div
          role="img"
          aria-label="Current fill image"
          className="canvas-fill-preview canvas-checkered"
          style={{
            backgroundImage: `url(${JSON.stringify(url)})`,
            backgroundSize: imageFitToBackgroundSize(settings.fit),
            filter: imageAdjustmentsCss(settings),
          }}
        />
      )}
      <FillImageChooser onUpload={fill.onUploadImage} />
      <div className="grid gap-1">
        {IMAGE_ADJUSTMENTS.map(({ key, label, prop }) => (
          <ValueScrubber
            key={key}
            className="canvas-scrubber--named"
            label={label}
            maximum={100}
            minimum={-100}
            prefix={label}
            value={settings[key]}
            onCommit={value => onChange({ [prop]: value }, 'fill-image-adjustment')}
          />
        ))}
      </div>
    </>
  )
}

/**
 * The file input is hidden, so the visible button opens it through the ref.
 */
function FillImageChooser({ onUpload }: { onUpload: FillEditor['onUploadImage'] }) {
  const chooser = useRef<HTMLInputElement>(null)
  const [isUploading, setIsUploading] = useState(false)
  const [error, setError] = useState<string>()

  const upload = async (file: File | undefined) => {
    // Without a file nothing starts, and an earlier error stays on show.
    if (!file) return
    setError(undefined)
    setIsUploading(true)
    try {
      await onUpload(file)
    } catch (failure) {
      // An `Error` with an empty message falls through to the general sentence, as does a thrown
      // value that is no `Error`.
      setError((failure instanceof Error && failure.message) || 'Unable to upload this image.')
    }
    // Reached after success and failure alike, because the catch doesn't throw again; otherwise
    // the button would stay disabled.
    setIsUploading(false)
  }
  return (
    <div>
      <input
        ref={chooser}
        accept="image/*"
        aria-label="Shape fill image"
        className="hidden"
        type="file"
        onChange={event => {
          const file = event.target.files?.[0]
          // Cleared so that choosing the same file again still fires a change event. The file must
          // be taken out first, since clearing empties `files`.
          event.target.value = ''
          void upload(file)
        }}
      />
      <Button
        className="w-full"
        disabled={isUploading}
        size="sm"
        variant="outline"
        onClick={() => chooser.current?.click()}
      >
        <ImagePlusIcon aria-hidden />
        {isUploading ? 'Uploading image…' : 'Choose fill image'}
      </Button>
      {error && (
        <p role="alert" className="mt-1.5 text-destructive text-xs">
          {error}
        </p>
      )}
    </div>
  )
}
