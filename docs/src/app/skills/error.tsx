'use client'
import { ListFailed } from '#site/components/skills/ListFailed.tsx'

/** The server itself cannot read its catalogue; the list says the same when only its own request fails. */
export default function SkillsError() {
  return <ListFailed retry={() => location.reload()} />
}
