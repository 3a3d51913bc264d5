/*
 * Picks an icon for a search source by its id. Google has its own drawing, ids with a colour get a
 * company mark, and ids with a favicon get an image through a proxy address. Whatever is left, or
 * whose image fails to load, gets a plain magnifying glass.
 */
import { SearchIcon } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { faviconProxyUrl } from '../../shared/tasks/browser-address.ts'
import { type Company, CompanyMark } from '../controls/company-mark.tsx'

/**
 * Having a colour here is what sends an id to CompanyMark, so a source without an entry never gets
 * a company mark.
 */
const COLORS: Partial<Record<Company, string>> = {
  baidu: '#2932E1',
  duckduckgo: '#DE5833',
  // Its mark is black, and white on black.
  x: 'currentColor',
  xiaohongshu: '#FF2442',
  youtube: '#FF0000',
  zhihu: '#0084FF',
}

const FAVICONS: Record<string, string> = {
  bing: 'https://www.bing.com/sa/simg/favicon-2x.ico',
  yahoo: 'https://search.yahoo.com/favicon.ico',
}

/** The mark of a web search source. */
export function SearchSourceIcon({ id }: { id: string }): ReactNode {
  // Stays set until the component is unmounted, so a failed image isn't asked for again on later
  // renders.
  const [hasFailed, setHasFailed] = useState(false)
  if (id === 'google') return <GoogleMark />
  // The cast only serves the lookup: an id without a colour gives undefined and goes on to the
  // favicons.
  const company = id as Company
  const color = COLORS[company]
  if (color) {
    return <CompanyMark className="size-4" style={{ color }} company={company} data-search-source-icon={id} />
  }
  const favicon = FAVICONS[id] && !hasFailed && faviconProxyUrl(FAVICONS[id])
  if (!favicon) return <SearchIcon aria-hidden className="size-4" />
  return (
    <img
      alt=""
      className="size-4"
      data-search-source-icon={id}
      height={16}
      src={favicon}
      width={16}
      onError={() => setHasFailed(true)}
    />
  )
}

function GoogleMark() {
  return (
    <svg aria-hidden="true" className="size-4" viewBox="0 0 24 24">
      <path
        fill="#4285F4"
        d="M22.6 12.2c0-.8-.1-1.5-.2-2.2H12v4.3h5.9a5 5 0 0 1-2.2 3.3v2.8h3.6c2.1-1.9 3.3-4.8 3.3-8.2Z"
      />
      <path
        fill="#34A853"
        d="M12 23c3 0 5.5-1 7.3-2.7l-3.6-2.7c-1 .7-2.2 1-3.7 1-2.9 0-5.3-1.9-6.2-4.5H2.2v2.8A11 11 0 0 0 12 23Z"
      />
      <path fill="#FBBC05" d="M5.8 14.1a6.6 6.6 0 0 1 0-4.2V7.1H2.2a11 11 0 0 0 0 9.8l3.6-2.8Z" />
      <path
        fill="#EA4335"
        d="M12 5.4c1.6 0 3 .6 4.2 1.6l3.2-3.1A11 11 0 0 0 2.2 7.1l3.6 2.8C6.7 7.3 9.1 5.4 12 5.4Z"
      />
    </svg>
  )
}
