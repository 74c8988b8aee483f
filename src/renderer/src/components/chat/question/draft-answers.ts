import { create } from 'zustand'
import type { Answer } from './answers.ts'

interface DraftAnswers {
  answers: Answer[]
  /** Of the question that is shown. */
  position: number
}

const NOTHING: DraftAnswers = { answers: [], position: 0 }

const useDrafts = create<Record<string, DraftAnswers>>(() => ({}))

/**
 * What the user has picked and typed so far for the questions of a call. It stays while they look something up in another
 * conversation.
 */
export function useDraftAnswers(toolUseId: string) {
  const draft = useDrafts((drafts) => drafts[toolUseId]) ?? NOTHING
  const change = (patch: Partial<DraftAnswers>) => useDrafts.setState({ [toolUseId]: { ...draft, ...patch } })
  return [draft, change] as const
}
