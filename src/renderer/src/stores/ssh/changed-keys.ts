/** Servers that have shown another key than before. The user is asked once about each, however many attempts there are. */
import { nanoid } from 'nanoid'
import { create } from 'zustand'
import type { ChangedHostKey } from '#shared/services/ssh.ts'

interface KeyQuestion extends ChangedHostKey {
  id: string
  answer: Promise<boolean>
  settle(isTrusted: boolean): void
}

/** The questions that are open, the oldest first. */
export const useKeyQuestions = create<{ questions: KeyQuestion[] }>()(() => ({ questions: [] }))

/** Keys that the user has refused: an agent that tries again and again must not ask each time. */
const refused = new Set<string>()

const nameOf = ({ host, port, now }: ChangedHostKey) => `${host}:${port} ${now}`

export function askAboutKey(changed: ChangedHostKey): void {
  const name = nameOf(changed)
  const isAsked = useKeyQuestions.getState().questions.some((open) => nameOf(open) === name)
  if (isAsked || refused.has(name)) return
  const { promise: answer, resolve: settle } = Promise.withResolvers<boolean>()
  useKeyQuestions.setState(({ questions }) => ({
    questions: [...questions, { ...changed, id: nanoid(), answer, settle }],
  }))
}

export function answerAboutKey(question: KeyQuestion, isTrusted: boolean): void {
  if (!isTrusted) refused.add(nameOf(question))
  useKeyQuestions.setState(({ questions }) => ({ questions: questions.filter((open) => open !== question) }))
  question.settle(isTrusted)
}

/** To be called when the user himself tries again, who then wants to know why it fails. */
export const forgetRefusedKeys = () => refused.clear()

/** Whether the user trusts the key because of which the connection was refused just now. */
export async function isKeyTrusted(connectionId: string): Promise<boolean> {
  const question = useKeyQuestions.getState().questions.find((open) => open.connectionId === connectionId)
  return (await question?.answer) ?? false
}
