import { ORPCError } from '@orpc/client'
import { useEffect, useRef, useState } from 'react'
import { trackTaskOpenFailed } from '../base/analytics.ts'
import { onChangeAround, onProjectReadAnew } from '../files/project-files.ts'
import { MISSING_MS, REST_MS } from '../surface/read-at-rest.ts'
import type { PreviewFile } from './preview-file.ts'

export type PreviewFailure = 'failed' | 'gone' | 'too-large'

export type PreviewContent =
  | { status: PreviewFailure | 'loading' }
  /** The text or the address that was asked for. */
  | { status: 'ready'; value: string }

/**
 * What a preview draws. While it is looked at, the file is followed: what someone else writes there shows, and a file
 * that goes is said to be gone.
 */
export function usePreviewContent(
  file: PreviewFile,
  part: 'readAddress' | 'readText',
  active: boolean,
): PreviewContent {
  const [content, setContent] = useState<PreviewContent>({ status: 'loading' })
  const changes = useChangesAround(file.filePath)
  const shownVersion = useRef<string>(undefined)

  // biome-ignore lint/correctness/useExhaustiveDependencies: each change on disk asks again
  useEffect(() => {
    if (!active) return undefined
    let isCurrent = true
    const show = (next: PreviewContent, version?: string) => {
      if (!isCurrent) return
      shownVersion.current = version
      setContent(next)
    }
    const load = async () => {
      const version = await file.readVersion()
      if (version === shownVersion.current && version !== undefined) return
      const value = version === undefined ? '' : await file[part]()
      // Who writes a file anew empties it first, or takes it away. The next change begins this again.
      if (value === '' && shownVersion.current !== undefined)
        await new Promise(resolve => setTimeout(resolve, version === undefined ? MISSING_MS : REST_MS))
      show(version === undefined ? { status: 'gone' } : { status: 'ready', value }, version)
    }
    load().catch(error => {
      if (!isCurrent) return
      if (error instanceof ORPCError && error.code === 'PAYLOAD_TOO_LARGE') {
        show({ status: 'too-large' })
        return
      }
      console.warn('A file could not be previewed.', error)
      trackTaskOpenFailed('preview', error)
      show({ status: 'failed' })
    })
    return () => {
      isCurrent = false
    }
  }, [active, changes, file, part])
  return content
}

/** Counts the changes that may have to do with a file. */
function useChangesAround(filePath: string | undefined): number {
  const [count, setCount] = useState(0)
  useEffect(() => {
    const change = () => setCount(last => last + 1)
    return filePath === undefined ? onProjectReadAnew(change) : onChangeAround(filePath, change)
  }, [filePath])
  return count
}
