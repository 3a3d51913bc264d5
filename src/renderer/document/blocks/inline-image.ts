import { createInlineContentSpec } from '@blocknote/core'
import type { DocumentEditor } from '../document-schema.ts'
import type { InlineImageItem } from './block-record.ts'
import { findMedia } from './media-address.ts'
import { whenNear } from './near-view.ts'
import { whenMediaReturn } from './returning-media.ts'

/** A picture within a line, such as a badge or a small logo. One that has a line to itself is a block. */
export const inlineImageSpec = createInlineContentSpec(
  {
    type: 'inlineImage' as const,
    propSchema: {
      url: { default: '' as string },
      name: { default: '' as string },
      caption: { default: '' as string },
      /** Where a click leads. */
      href: { default: '' as string },
      /** In pixels of the page; 0 is as large as the picture is. */
      width: { default: 0 as number },
      height: { default: 0 as number },
    },
    content: 'none' as const,
  },
  {
    // Copied within a document it is known by its mark; pages' own pictures are read with the text around them.
    render({ props }, _update, anyEditor) {
      const editor = anyEditor as unknown as DocumentEditor
      const dom = document.createElement('span')
      dom.className = 'document-inline-image'
      const image = createImage(props)
      const link = props.href ? createLink(props.href) : undefined
      link?.append(image)
      dom.append(link ?? image)
      let stop = whenNear(dom, () => {
        stop = showImage(image, props, editor)
      })
      return { dom, destroy: () => stop() }
    },
    toExternalHTML({ props }) {
      const image = createImage(props)
      image.src = props.url
      if (!props.href) return { dom: image }
      const link = document.createElement('a')
      link.href = props.href
      link.append(image)
      return { dom: link }
    },
  },
)

function createImage({ caption, height, name, width }: InlineImageItem['props']): HTMLImageElement {
  const image = document.createElement('img')
  image.alt = name
  image.draggable = false
  if (caption) image.title = caption
  if (width) image.width = width
  if (height) image.height = height
  return image
}

/** The editor takes the clicks of what it knows as a link; the browser would leave the application. */
function createLink(href: string): HTMLAnchorElement {
  const link = document.createElement('a')
  link.href = href
  link.dataset.inlineContentType = 'link'
  link.addEventListener('click', event => event.preventDefault())
  return link
}

/** Its name stands for a picture that isn't there, until it is. Stops with the answered function. */
function showImage(
  image: HTMLImageElement,
  { name, url }: InlineImageItem['props'],
  editor: DocumentEditor,
): () => void {
  const text = document.createElement('span')
  text.className = 'document-inline-image-missing'
  text.textContent = name || url
  text.title = 'File is corrupted or unavailable.'
  let isStopped = false
  let stopWaiting = () => {}
  const show = async () => {
    stopWaiting()
    try {
      image.src = await findMedia(editor, url)
      text.replaceWith(image)
    } catch {
      fail()
    }
  }
  const fail = () => {
    if (isStopped) return
    image.replaceWith(text)
    stopWaiting = whenMediaReturn(text, editor, url, () => void show())
  }
  image.addEventListener('error', fail)
  void show()
  return () => {
    isStopped = true
    stopWaiting()
  }
}
