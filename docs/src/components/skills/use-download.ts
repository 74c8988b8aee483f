'use client'
import { useState } from 'react'
import type { SkillRecord } from '#site/lib/catalogue.ts'
import { downloadAddress } from '#site/lib/catalogue-addresses.ts'

/** Saves a skill's files as one JSON file. If some of them are missing there, `onIncomplete` is told which. */
export function useDownload(onIncomplete: (skill: SkillRecord, skipped: string[]) => void) {
  // Holds a single id, so a download started during another takes its place here.
  const [running, setRunning] = useState<string>()

  const download = async (skill: SkillRecord) => {
    setRunning(skill.id)
    try {
      const answer = await fetch(downloadAddress(skill))
      // Read before the status is checked, because a refusal also carries its message as JSON. A
      // body that is not JSON ends in the catch.
      const content = await answer.json()
      if (answer.ok) {
        save(`${skill.name}.json`, JSON.stringify(content, null, 2))
        if (content.skipped.length) onIncomplete(skill, content.skipped)
      } else alert(content.error || FAILED)
    } catch {
      alert(FAILED)
    }
    // If A ends while B is running, the id is B's and stays, so B keeps its spinner.
    setRunning((current) => (current === skill.id ? undefined : current))
  }
  return { running, download }
}

const FAILED = 'Failed to download skill'

function save(name: string, text: string) {
  const href = URL.createObjectURL(new Blob([text], { type: 'application/json' }))
  Object.assign(document.createElement('a'), { href, download: name }).click()
  URL.revokeObjectURL(href)
}
