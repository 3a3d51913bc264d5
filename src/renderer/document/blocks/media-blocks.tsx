import {
  createFileBlockSpec,
  createImageBlockSpec,
  createVideoBlockSpec,
  defaultProps,
  fileParse,
  videoParse,
} from '@blocknote/core'
import { createReactBlockSpec, FileBlockWrapper, useResolveUrl } from '@blocknote/react'
import { type FencedMediaType, MEDIA_FENCES, readMediaFence, writeMediaFence } from '../media-fences.ts'
import { codeElementLanguage, codeElementOf, findCodeElement } from './code-element.ts'

function parseFence(type: FencedMediaType, element: HTMLElement): Record<string, unknown> | undefined {
  const code = findCodeElement(element)
  if (!code?.textContent || codeElementLanguage(code) !== MEDIA_FENCES[type]) return undefined
  return readMediaFence(type, code.textContent)
}

export function createDocumentFileBlockSpec() {
  const kit = createFileBlockSpec()
  const parseElement = fileParse()
  return {
    ...kit,
    implementation: {
      ...kit.implementation,
      runsBefore: ['codeBlock'],
      parse: (element: HTMLElement) => parseFence('file', element) ?? parseElement(element),
      toExternalHTML: ({ props }: { props: Record<string, unknown> }) =>
        codeElementOf(MEDIA_FENCES.file, writeMediaFence('file', props)),
    },
  } as typeof kit
}

export function createDocumentImageBlockSpec() {
  const kit = createImageBlockSpec()
  return { ...kit, implementation: { ...kit.implementation, runsBefore: ['file'] } }
}

export function createDocumentVideoBlockSpec() {
  const kit = createVideoBlockSpec()
  const parseElement = videoParse({})
  return {
    ...kit,
    implementation: {
      ...kit.implementation,
      runsBefore: ['file'],
      parse: (element: HTMLElement) => parseFence('video', element) ?? parseElement(element),
    },
  } as typeof kit
}

const createPdfSpec = createReactBlockSpec(
  {
    type: 'pdf' as const,
    propSchema: {
      url: { default: '' as string },
      name: { default: '' as string },
      caption: { default: '' as string },
      backgroundColor: defaultProps.backgroundColor,
      textAlignment: defaultProps.textAlignment,
      showPreview: { default: true },
      previewWidth: { default: undefined, type: 'number' as const },
    },
    content: 'none' as const,
  },
  {
    meta: { fileBlockAccept: ['application/pdf', '.pdf'] },
    runsBefore: ['file'],
    parse: element => parseFence('pdf', element),
    render: props => (
      // The kit's frame is typed for its own file block, whose props a PDF has too.
      <FileBlockWrapper {...(props as unknown as Parameters<typeof FileBlockWrapper>[0])}>
        <PdfPreview name={props.block.props.name} url={props.block.props.url} />
      </FileBlockWrapper>
    ),
  },
)

export function createPdfBlockSpec() {
  const kit = createPdfSpec()
  return {
    ...kit,
    implementation: {
      ...kit.implementation,
      toExternalHTML: ({ props }: { props: Record<string, unknown> }) =>
        codeElementOf(MEDIA_FENCES.pdf, writeMediaFence('pdf', props)),
    },
  } as typeof kit
}

function PdfPreview({ name, url }: { name: string; url: string }) {
  const resolved = useResolveUrl(url)
  if (resolved.loadingState === 'loading') return null
  return (
    <embed
      aria-label={name || 'PDF document'}
      className="bn-pdf-preview bn-visual-media"
      src={resolved.downloadUrl ?? url}
      type="application/pdf"
    />
  )
}
