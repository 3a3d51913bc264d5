/*
 * Builds the editor's media blocks: BlockNote's audio, image, video and file specs with their view
 * swapped for `MediaView`, and a PDF block defined here. Video, file and PDF blocks can be read
 * from a code element holding JSON, and file and PDF blocks are exported that way too. The
 * `runsBefore` lists settle who sees an element first: image, video and PDF come before file, and
 * file before the code block, which could otherwise claim the fences.
 */
import {
  createAudioBlockSpec,
  createFileBlockSpec,
  createImageBlockSpec,
  createVideoBlockSpec,
  defaultProps,
  fileParse,
  videoParse,
} from '@blocknote/core'
import { createReactBlockSpec } from '@blocknote/react'
import { codeElementLanguage, codeElementOf, findCodeElement } from './code-element.ts'
import { MediaView } from './MediaView.tsx'
import { type FencedMediaType, MEDIA_FENCES, readMediaFence, writeMediaFence } from './media-fences.ts'

/**
 * Answers undefined for a missing or empty code element, another language or JSON that
 * `readMediaFence` refuses, which leaves the element to the next parser.
 */
function parseFence(type: FencedMediaType, element: HTMLElement): Record<string, unknown> | undefined {
  const code = findCodeElement(element)
  if (!code?.textContent || codeElementLanguage(code) !== MEDIA_FENCES[type]) return undefined
  return readMediaFence(type, code.textContent)
}

/** The kit's own views show nothing when a file is missing. */
function withMediaView<Spec extends { config: unknown; implementation: { meta?: unknown } }>(
  kit: Spec,
): Spec {
  // Built for its `render` alone; the config, the parser and the rest stay the kit's.
  const { implementation } = createReactBlockSpec(kit.config as never, {
    meta: kit.implementation.meta as never,
    render: MediaView as never,
  })()
  return { ...kit, implementation: { ...kit.implementation, render: implementation.render } }
}

export const createDocumentAudioBlockSpec = () => withMediaView(createAudioBlockSpec())

export function createDocumentImageBlockSpec() {
  const kit = withMediaView(createImageBlockSpec())
  return { ...kit, implementation: { ...kit.implementation, runsBefore: ['file'] } }
}

export function createDocumentVideoBlockSpec() {
  const kit = withMediaView(createVideoBlockSpec())
  const parseElement = videoParse({})
  return {
    ...kit,
    implementation: {
      ...kit.implementation,
      runsBefore: ['file'],
      // The fence is tried first, and an element that is none goes to the kit's video parser.
      parse: (element: HTMLElement) => parseFence('video', element) ?? parseElement(element),
    },
  } as typeof kit
}

export function createDocumentFileBlockSpec() {
  const kit = withMediaView(createFileBlockSpec())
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
    // There is no fallback as for video and file: without a PDF fence, no element becomes a PDF
    // block here.
    parse: element => parseFence('pdf', element),
    render: MediaView,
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
