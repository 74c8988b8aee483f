'use client'
import { ListFailed } from '#site/components/skills/ListFailed.tsx'

/** Shown when the server itself cannot read its catalogue. The list says the same when only its own request fails. */
export default function SkillsError() {
  return <ListFailed retry={() => location.reload()} />
}
