'use client'
import { ChevronDown } from 'lucide-react'
import { useState } from 'react'
import { askAbout } from '#site/lib/assistants.ts'

/** Opens the page's source on its code host, or a service that can be asked about the page. */
export function OpenMenu({ address, sourceUrl }: { address: string; sourceUrl: string }) {
  // The services need the whole address, which only the browser knows.
  const [origin, setOrigin] = useState('')
  return (
    <>
      <button
        type="button"
        className="ui-button docs-open needs-scripts"
        data-variant="secondary"
        popoverTarget="docs-open"
        onClick={() => setOrigin(location.origin)}
      >
        Open
        <ChevronDown aria-hidden />
      </button>
      <div id="docs-open" popover="auto" className="site-menu docs-open-menu">
        {sourceUrl && <OutsideLink url={sourceUrl} text="Open in GitHub" />}
        {askAbout(origin + address).map(({ name, url }) => (
          <OutsideLink key={name} url={url} text={`Open in ${name}`} />
        ))}
      </div>
    </>
  )
}

const OutsideLink = ({ url, text }: { url: string; text: string }) => (
  <a href={url} target="_blank" rel="noreferrer">
    {text}
  </a>
)
