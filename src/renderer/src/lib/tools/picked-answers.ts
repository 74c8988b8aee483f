/** How the user answers the questions of an agent, pick by pick. */
import type { Answers, PickedAnswer } from '../../stores/question-store.ts'
import type { AskedQuestion } from './asked-questions.ts'

export const OTHER = '__other__'
/**
 * Shared as a starting value, which is possible because togglePick returns new objects and lists
 * instead of changing the given ones.
 */
export const NO_ANSWER: PickedAnswer = { picks: [], text: '' }

export function togglePick({ multiSelect }: AskedQuestion, answer: PickedAnswer, pick: string): PickedAnswer {
  const { picks } = answer
  if (picks.includes(pick)) return { ...answer, picks: picks.filter((picked) => picked !== pick) }
  return { ...answer, picks: multiSelect ? [...picks, pick] : [pick] }
}

export function takesText({ options }: AskedQuestion, { picks }: PickedAnswer): boolean {
  return !options?.length || picks.includes(OTHER)
}

/**
 * Once "Other" is picked the text alone decides: A and "Other" with a blank text is unanswered,
 * even where several picks are allowed.
 */
export function isAnswered(question: AskedQuestion, answer: PickedAnswer): boolean {
  return takesText(question, answer) ? answer.text.trim() !== '' : answer.picks.length > 0
}

/** The answers in the form in which the waiting call takes them. */
export function collectAnswers(questions: AskedQuestion[], answers: PickedAnswer[]): Answers {
  const entries = questions.flatMap((question, index) => {
    const answer = answers[index] ?? NO_ANSWER
    const picked = answer.picks.filter((pick) => pick !== OTHER)
    // Text left over from an "Other" that was since taken back is dropped.
    const text = takesText(question, answer) ? answer.text.trim() : ''
    const all = text ? [...picked, text] : picked
    if (!all.length) return []
    // With several allowed the answer is a list, even for one pick; otherwise a single string.
    // Unanswered questions get no entry, so the indexes may have gaps.
    return [[String(index), question.multiSelect ? all : text || all[0]]]
  })
  return Object.fromEntries(entries)
}
