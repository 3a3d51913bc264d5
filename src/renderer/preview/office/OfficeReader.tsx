import { type ReactNode, useEffect, useState } from 'react'
import { type OfficeDocumentKind, officeDocumentKind } from '../../../shared/file-types.ts'
import { loadOfficeKit } from './load-kit.ts'
import { loadOfficeFile, OfficeFileError, type OfficeProblem } from './office-file.ts'
import { PaperView } from './PaperView.tsx'
import type { Paper } from './paper.ts'
import { WorkbookView } from './WorkbookView.tsx'
import type { SheetOutline } from './workbook.ts'
import type { WorkbookReader } from './workbook-reader.ts'

type Content =
  { type: 'paper'; paper: Paper } | { type: 'workbook'; reader: WorkbookReader; sheets: SheetOutline[] }

async function read(address: string, kind: OfficeDocumentKind, signal: AbortSignal): Promise<Content> {
  const [reader, content] = await Promise.all([loadOfficeKit(kind), loadOfficeFile(address, kind)])
  if ('WorkbookReader' in reader) {
    return { type: 'workbook', ...(await reader.WorkbookReader.open(content, signal)) }
  }
  return { paper: await reader.readPaper(content), type: 'paper' }
}

const close = (content: Content | undefined) => {
  if (content?.type === 'workbook') content.reader.close()
}

export interface OfficeReaderProps {
  /** Another one whenever the file has changed. */
  address: string
  name: string
  title: string
  loading: ReactNode
  /** Stands above what is shown. */
  notice: ReactNode
  /** Draws why the file can't be shown. */
  problem: (problem: OfficeProblem | 'failed') => ReactNode
}

/** A Word, Excel or PowerPoint file for reading. What was shown stays until a newer version is read. */
export function OfficeReader({ address, loading, name, notice, problem, title }: OfficeReaderProps) {
  const [content, setContent] = useState<Content>()
  const [failure, setFailure] = useState<OfficeProblem | 'failed'>()
  const kind = officeDocumentKind(name)

  useEffect(() => {
    if (!kind) return undefined
    const stop = new AbortController()
    read(address, kind, stop.signal).then(
      next => {
        if (stop.signal.aborted) {
          close(next)
          return
        }
        setFailure(undefined)
        setContent(last => {
          close(last)
          return next
        })
      },
      error => {
        if (stop.signal.aborted) return
        console.warn('An Office file could not be read.', error)
        setFailure(error instanceof OfficeFileError ? error.problem : 'failed')
      },
    )
    return () => stop.abort()
  }, [address, kind])
  useEffect(() => () => setContent(last => void close(last)), [])

  if (failure) return problem(failure)
  if (!content) return loading
  return (
    <>
      {notice}
      {content.type === 'paper' ? (
        <PaperView paper={content.paper} title={title} />
      ) : (
        <WorkbookView reader={content.reader} sheets={content.sheets} title={title} />
      )}
    </>
  )
}
