/** The questions that agents ask in their conversations, each by the call that asks. In memory only. */
import { create } from 'zustand'
import { keepOverReload } from '../base/over-reload.ts'

/** By the position of the question. A question that was not answered has no entry. */
export type Answers = Record<string, string | string[]>

/**
 * What the user has answered to one question so far. Both parts stay while the user goes back and forth between the
 * questions.
 */
export interface PickedAnswer {
  /** Labels of options, and `OTHER`, in the order in which they were picked. */
  picks: string[]
  /** Counts where "Other" is picked or there are no options. */
  text: string
}

interface BegunAnswers {
  answers: PickedAnswer[]
  /** The index of the question that the user is at. */
  position: number
}

interface Questions {
  /** The sessions of the calls that wait for answers. */
  waiting: Record<string, string | undefined>
  /** What the user has answered and the call has not taken yet: its turn may come later. */
  answers: Record<string, Answers>
  /**
   * By call: answers that the user has begun and not handed in. They are never dropped, so that a question that was left
   * open still shows them.
   */
  begun: Record<string, BegunAnswers>
}

export const useQuestionStore = create<Questions>()(() => ({
  waiting: {},
  answers: {},
  begun: keepOverReload('zenthari-begun-answers', (): Questions['begun'] => getState().begun) ?? {},
}))

const { getState, setState, subscribe } = useQuestionStore

/** Keeps the answers until the call takes them, since a question can be answered as soon as it can be read. */
export function answerQuestions(toolUseId: string, given: Answers): void {
  setState(({ answers }) => ({ answers: { ...answers, [toolUseId]: given } }))
}

export function noteBegunAnswers(toolUseId: string, given: BegunAnswers): void {
  setState(({ begun }) => ({ begun: { ...begun, [toolUseId]: given } }))
}

/** Calls `take` with the user's answers, at once or when they come. Answers the function that ends the wait. */
export function awaitAnswers(
  toolUseId: string,
  sessionId: string | undefined,
  take: (answers: Answers) => void,
): () => void {
  const look = () => {
    const given = getState().answers[toolUseId]
    if (given) take(given)
  }
  const stopLooking = subscribe(look)
  // This change also calls `look`, which takes answers that were given before.
  setState(({ waiting }) => ({ waiting: { ...waiting, [toolUseId]: sessionId } }))
  return () => {
    stopLooking()
    setState((state) => {
      const { [toolUseId]: _session, ...waiting } = state.waiting
      const { [toolUseId]: _answers, ...answers } = state.answers
      return { waiting, answers }
    })
  }
}
