import { type ReactNode, useContext } from 'react'
import { readOutsideAddress } from '../../lib/open-outside.ts'
import { ExternalLink } from '../ui/ExternalLink.tsx'
import { goToHeading } from './go-to-heading.ts'
import { MarkdownParts } from './markdown-parts.ts'

/** A link to a heading of the same text, to a file that lies beside it, or to the outside. */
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
  const host = findOtherHost(children, address)
  return (
    <ExternalLink href={address}>
      {children}
      {host && ` (${host})`}
    </ExternalLink>
  )
}

/**
 * Answers the host that a link opens if its text names another one: readers take an address in the text for the one that
 * opens.
 */
function findOtherHost(text: ReactNode, address: string): string | undefined {
  const [, scheme = 'https://', named] = String(text).match(/^\s*(https?:\/\/)?((?<=\/)\S+|www\.\S+)/i) ?? []
  const hostOf = (address: string) => URL.parse(address)?.host.replace(/^www\./, '')
  const real = hostOf(address)
  return named && hostOf(scheme + named) !== real ? real : undefined
}
