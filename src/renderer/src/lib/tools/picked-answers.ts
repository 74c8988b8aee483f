/** What the user has answered so far. Both parts stay while they go back and forth between the questions. */
import type { AskedQuestion } from '../../../lib/tools/asked-questions.ts'
import type { Answers } from '../../../stores/question-store.ts'

export interface Answer {
  /** Labels of options, and `OTHER`, in the order in which they were picked. */
  picks: string[]
  /** Counts where "Other" is picked or there are no options. */
  text: string
}

export const OTHER = '__other__'
export const NO_ANSWER: Answer = { picks: [], text: '' }

export function togglePick({ multiSelect }: AskedQuestion, answer: Answer, pick: string): Answer {
  const { picks } = answer
  if (picks.includes(pick)) return { ...answer, picks: picks.filter((picked) => picked !== pick) }
  return { ...answer, picks: multiSelect ? [...picks, pick] : [pick] }
}

export function takesText({ options }: AskedQuestion, { picks }: Answer): boolean {
  return !options?.length || picks.includes(OTHER)
}

export function isAnswered(question: AskedQuestion, answer: Answer): boolean {
  return takesText(question, answer) ? answer.text.trim() !== '' : answer.picks.length > 0
}

/** In the form in which the waiting call takes them. */
export function collectAnswers(questions: AskedQuestion[], answers: Answer[]): Answers {
  const entries = questions.flatMap((question, index) => {
    const answer = answers[index] ?? NO_ANSWER
    const picked = answer.picks.filter((pick) => pick !== OTHER)
    const text = takesText(question, answer) ? answer.text.trim() : ''
    const all = text ? [...picked, text] : picked
    if (!all.length) return []
    return [[String(index), question.multiSelect ? all : text || all[0]]]
  })
  return Object.fromEntries(entries)
}
