/** The few lines that stand for a plan wherever the whole text would be too long. */
import type { Plan } from '../../../stores/plan-store.ts'

const LONGEST = 6
const BULLET = /^[-*]\s+/
const NUMBER = /^\d+\.\s+/

type Summarized = Pick<Plan, 'specJson' | 'content'>

/** For the agent: the summary that was saved with the plan, else the first points of its text. */
export const extractPlanSummaryItems = (plan: Summarized) => summarize(plan, [BULLET, NUMBER])

/**
 * For the user: the saved summary, else the bulleted points. Numbered lines count as any other line, and keep their numbers.
 */
export const extractPlanSummary = (plan: Summarized) => summarize(plan, [BULLET])

function summarize({ specJson, content }: Summarized, markers: RegExp[]): string[] {
  const saved = readSavedSummary(specJson)
  if (saved.length) return saved.slice(0, LONGEST)
  const lines = dropBlank((content ?? '').split('\n'))
  const points = [...markers.map((marker) => withoutMarker(lines, marker)), lines]
  return (points.find(({ length }) => length) ?? []).slice(0, LONGEST)
}

function readSavedSummary(specJson: string | undefined): string[] {
  try {
    const { summary } = Object(JSON.parse(specJson ?? 'null'))
    return Array.isArray(summary) ? dropBlank(summary.map(String)) : []
  } catch {
    return []
  }
}

/** The lines that begin with the marker, each without it. */
function withoutMarker(lines: string[], marker: RegExp): string[] {
  return lines.filter((line) => marker.test(line)).map((line) => line.replace(marker, ''))
}

function dropBlank(texts: string[]): string[] {
  return texts.map((text) => text.trim()).filter(Boolean)
}
