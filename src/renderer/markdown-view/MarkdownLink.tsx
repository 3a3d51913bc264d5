import type { MouseEvent, ReactNode } from 'react'
import {
  isStrictlyInsidePath,
  lastPathSegment,
  parentPath,
  withoutTrailingSeparators,
} from '../../shared/file-paths.ts'
import { fileUrlForPath, localFilePathFromHref, resolveRelativeLink } from '../files/link-paths.ts'
import { openMarkdownLinkTarget } from '../files/open-link.ts'
import { FileIcon } from '../icons/FileIcon.tsx'
import { getWorkspace } from '../workspace/workspace-store.ts'
import { VisualizationArtboard } from './VisualizationArtboard.tsx'
import { visualizationReferenceFromLink } from './visualization-reference.ts'

export interface MarkdownLinkProps {
  children?: ReactNode
  /** Set where the link stands alone in its paragraph. */
  'data-markdown-file-link-layout'?: string
  href?: string
  id?: string
}

export function MarkdownLink({ children, href = '', id, ...props }: MarkdownLinkProps) {
  const visualization = visualizationReferenceFromLink(href)
  if (visualization) return <VisualizationArtboard key={href} reference={visualization} />
  const path = localFilePathFromHref(href)
  if (path !== undefined) {
    const layout = props['data-markdown-file-link-layout'] === 'block' ? 'block' : 'inline'
    return (
      <FileLink layout={layout} path={path}>
        {children}
      </FileLink>
    )
  }
  return (
    <a href={href} id={id} rel="noreferrer" target="_blank" onAuxClick={followLink} onClick={followLink}>
      {children}
    </a>
  )
}

function FileLink({
  children,
  layout,
  path,
}: {
  children: ReactNode
  layout: 'block' | 'inline'
  path: string
}) {
  const name = lastPathSegment(path)
  // What the agent called the file stays, unless the name says the same.
  const label =
    layout === 'block' || (typeof children === 'string' && path.includes(children)) ? name : children
  return (
    <a
      data-markdown-file-link=""
      data-markdown-file-link-layout={layout}
      href={fileUrlForPath(path)}
      title={path}
      onAuxClick={followLink}
      onClick={followLink}
    >
      <FileIcon className="size-4 shrink-0" name={name} />
      <span data-markdown-file-link-name="">{label}</span>
      {layout === 'block' && <span data-markdown-file-link-path="">{folderInProject(path)}</span>}
    </a>
  )
}

/** The folder, from the project's own on: whoever works in a project knows where it lies. */
function folderInProject(path: string): string {
  const rootPath = getWorkspace()?.rootPath
  const isInside = rootPath !== undefined && isStrictlyInsidePath(rootPath, path)
  return parentPath(isInside ? path.slice(withoutTrailingSeparators(rootPath).length + 1) : path)
}

/** Files open here and anchors scroll; every other link opens in a window of its own. */
function followLink(event: MouseEvent<HTMLAnchorElement>): void {
  const link = event.currentTarget
  const href = link.getAttribute('href') ?? ''
  if (event.type === 'auxclick' && event.button !== 1) return
  if (href.startsWith('#')) {
    event.preventDefault()
    anchorOf(link, href.slice(1))?.scrollIntoView({ block: 'start' })
    return
  }
  const rootPath = getWorkspace()?.rootPath
  const leadsToFile = localFilePathFromHref(href) ?? (rootPath && resolveRelativeLink(href, rootPath))
  if (!leadsToFile) return
  event.preventDefault()
  const onWebLink = () => window.open(href, '_blank', 'noreferrer')
  void openMarkdownLinkTarget(href, { baseDirectory: rootPath, onWebLink, rootPath })
}

/** The renderer puts a prefix before the ids that a text brings, so that none is mistaken for one of the page's own. */
function anchorOf(link: Element, fragment: string): Element | null | undefined {
  const id = CSS.escape(decodeURIComponent(fragment))
  return id ? link.closest('.chat-markdown')?.querySelector(`#${id}, #user-content-${id}`) : undefined
}
