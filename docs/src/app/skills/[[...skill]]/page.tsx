/*
 * Shows the market of skills, at `/skills` or at a skill's own address with that skill as the
 * linked one. The metadata and the page both find the skill through `findLinked`, which ends in a
 * 404 for a wrong address. The list for the query in the address is already drawn on the server.
 */
import type { Metadata } from 'next'
import { notFound } from 'next/navigation'
import { SkillsMarket } from '#site/components/skills/SkillsMarket.tsx'
import { findSkill, findSkills, readIndex } from '#site/lib/catalogue.ts'
import { parseQuery, skillAddress } from '#site/lib/catalogue-addresses.ts'
import { previewLink } from '#site/lib/link-preview.ts'
import { SITE_URL } from '#site/lib/settings.ts'

interface SkillsPageProps {
  /** A skill's own address: its owner, repository and name. */
  params: Promise<{ skill?: string[] }>
  /**
   * A name that is repeated in the address arrives as a list.
   */
  searchParams: Promise<Record<string, string | string[] | undefined>>
}

export async function generateMetadata({ params }: SkillsPageProps): Promise<Metadata> {
  const skill = await findLinked((await params).skill)
  const title = skill?.name ?? 'Skills Market'
  const description =
    skill?.description ?? 'Skills for the AI agents of Zenthari: what each is for, and all of its files.'
  // The canonical address leaves out the query, so `/skills?page=3` points to `/skills`. It is
  // given only when the address of the site is known.
  return {
    title,
    description,
    openGraph: previewLink(title, description),
    ...(SITE_URL && { alternates: { canonical: skill ? skillAddress(skill) : '/skills' } }),
  }
}

export default async function SkillsPage({ params, searchParams }: SkillsPageProps) {
  // The framework gives a page the parts as they stand in the address, but gives `generateMetadata` decoded ones.
  const linked = await findLinked((await params).skill?.map(decodeURIComponent))
  const search = await searchParams
  // Imitates the `get` of `URLSearchParams`: `?q=a&q=b` arrives as `['a', 'b']` and gives `a`, the
  // first value, and a name that is not there gives `null`.
  const query = parseQuery({ get: (name) => [search[name]].flat()[0] ?? null })
  // Neither needs the other, so they are read side by side. If one fails, the page fails and
  // `error.tsx` is shown.
  const [index, drawn] = await Promise.all([readIndex(), findSkills(query)])
  return (
    <>
      <p>{index.total.toLocaleString('en')} skills — to enhance your AI agents</p>
      <SkillsMarket index={index} drawn={drawn} linked={linked} />
    </>
  )
}

/**
 * Without a place there is no linked skill, which is no error. A fourth part in the address is
 * refused without a lookup. `notFound` throws, so a caller gets either a skill or `undefined`.
 */
async function findLinked(place: string[] | undefined) {
  if (!place) return undefined
  const [owner = '', repo = '', name = '', ...more] = place
  const skill = more.length ? undefined : await findSkill(owner, repo, name)
  return skill ?? notFound()
}
