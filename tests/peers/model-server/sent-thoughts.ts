/**
 * Remembers what the model thought before it called tools. The Messages format refuses the results of these calls if one
 * signed thought is missing or changed.
 */
import type { ReceivedRequest, Step } from './script.ts'

export type SentThoughts = ReturnType<typeof rememberThoughts>

type Block = Record<string, unknown>

export function rememberThoughts() {
  /** The thoughts of an answer, by the ids of its calls. */
  const sent = new Map<unknown, string>()
  return {
    belongTo: (callId: string, steps: Step[]) => void sent.set(callId, JSON.stringify(listThoughts(steps))),

    findFault({ format, body }: ReceivedRequest): string | undefined {
      if (format !== 'anthropic') return undefined
      const { messages } = body as { messages: { role: string; content: unknown }[] }
      const blocksOf = (message?: { content: unknown }) => (message?.content ?? []) as Block[]
      const isAnswered = blocksOf(messages.at(-1))[0]?.type === 'tool_result'
      if (!isAnswered) return undefined
      const answer = blocksOf(messages.findLast(({ role }) => role === 'assistant'))
      const expected = sent.get(answer.find(({ type }) => type === 'tool_use')?.id)
      const thoughts = answer.filter(({ signature, type }) => signature || type === 'redacted_thinking')
      if (!expected || JSON.stringify(thoughts) === expected) return undefined
      return `\`thinking\` blocks in the latest assistant message cannot be modified. They were ${expected}`
    },
  }
}

function listThoughts(steps: Step[]): Block[] {
  let thinking = ''
  return steps.flatMap((step): Block[] => {
    if ('hiddenThinking' in step) return [{ type: 'redacted_thinking', data: step.hiddenThinking }]
    if (!('thinking' in step)) return []
    thinking += step.thinking
    const { signature } = step
    if (!signature) return []
    const thought = { type: 'thinking', thinking, signature }
    thinking = ''
    return [thought]
  })
}
