/*
 * Draws a group of links as cards, each with a bold title followed by its text, and prefetches
 * none of their targets.
 */
import Link from 'next/link'
import type { ReactNode } from 'react'

export const Cards = ({ children }: { children: ReactNode }) => <div className="docs-cards">{children}</div>

export const Card = ({ title, href, children }: { title: string; href: string; children: ReactNode }) => (
  <Link href={href} prefetch={false}>
    <b>{title}</b>
    <span>{children}</span>
  </Link>
)
