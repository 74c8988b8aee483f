import type { MDXComponents } from 'mdx/types'
import Link from 'next/link'
import type { ComponentProps } from 'react'
import { Callout } from './Callout.tsx'
import { Card, Cards } from './Cards.tsx'
import { CodePlate } from './CodePlate.tsx'
import { Mermaid } from './Mermaid.tsx'
import { Picture } from './Picture.tsx'

/** What the pages are made of, besides plain elements. */
export const mdxComponents: MDXComponents = {
  Callout,
  Card,
  Cards,
  Mermaid,
  a: PageLink,
  img: Picture,
  pre: CodePlate,
  table: (props) => (
    <div className="docs-table">
      <table {...props} />
    </div>
  ),
}

/** A link to another place of this site, or to an address outside, which opens in a tab of its own. */
function PageLink({ href = '', ...rest }: ComponentProps<'a'>) {
  if (href.startsWith('http')) return <a {...rest} href={href} target="_blank" rel="noreferrer" />
  return <Link {...rest} href={href} prefetch={false} />
}
