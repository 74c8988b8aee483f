import { type ReactNode, useContext } from 'react'
import { readOutsideAddress } from '../../lib/open-outside.ts'
import { ExternalLink } from '../ui/ExternalLink.tsx'
import { goToHeading } from './go-to-heading.ts'
import { MarkdownParts } from './markdown-parts.ts'

/** To a heading of the same text, to a file that lies beside it, or to the outside. */
export function TextLink({ address = '', children }: { address?: string | undefined; children?: ReactNode }) {
  const { FileLink } = useContext(MarkdownParts)
  if (address.startsWith('#')) {
    return (
      <button
        type="button"
        className="prose-link"
        onClick={({ currentTarget }) => goToHeading(currentTarget, address.slice(1))}
      >
        {children}
      </button>
    )
  }
  if (FileLink && !readOutsideAddress(address)) return <FileLink address={address}>{children}</FileLink>
  return <ExternalLink href={address}>{children}</ExternalLink>
}
