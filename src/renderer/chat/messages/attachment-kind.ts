import { fileExtension } from '../../../shared/file-types.ts'

const KIND_EXTENSIONS = {
  audio: 'aac flac m4a mp3 ogg wav',
  code: 'bash c cc cpp css go html java js jsx py rb rs sh sql swift ts tsx',
  document: 'doc docx odt rtf',
  image: 'avif gif heic jpeg jpg png svg webp',
  json: 'json jsonc',
  link: 'url webloc',
  pdf: 'pdf',
  presentation: 'key odp ppt pptx',
  text: 'csv log md markdown txt xml yaml yml',
  video: 'm4v mov mp4 webm',
  whiteboard: 'fig figjam',
}

export type AttachmentKind = keyof typeof KIND_EXTENSIONS | 'file'

const KIND_OF_EXTENSION = new Map(
  Object.entries(KIND_EXTENSIONS).flatMap(([kind, extensions]) =>
    extensions.split(' ').map(extension => [extension, kind as AttachmentKind] as const),
  ),
)

/** What an attachment is to the user. The media type decides where it is sure of itself. */
export function attachmentKind(filename: string, mediaType: string): AttachmentKind {
  const media = /^(image|video|audio)\//.exec(mediaType)?.[1]
  if (media) return media as AttachmentKind
  return mediaType === 'application/pdf' ? 'pdf' : (KIND_OF_EXTENSION.get(fileExtension(filename)) ?? 'file')
}
