/**
 * A stored turn holds all that the agent said and called in one message, and the results in those behind it. For requests
 * and summaries it is parted into rounds again, as the model knows it.
 */
import type { ContentBlock, UnifiedMessage } from './messages.ts'
import { pairToolCalls } from './tool-call-pairs.ts'

/**
 * Each call with its result right behind its message, in the same order. Calls without a result are left out, and so
 * are results without a call; a message of nothing else stays, empty. Answers with more calls become several.
 */
export function partIntoRounds(messages: UnifiedMessage[], callsPerMessage = Infinity): UnifiedMessage[] {
  const answered = new Map<ContentBlock, { result: ContentBlock; answeredAt: number }>(
    pairToolCalls(messages).map(({ call, ...answer }) => [call, answer]),
  )
  return messages.flatMap((message) => {
    if (typeof message.content === 'string') return [message]
    const rounds: { answeredAt: number; said: ContentBlock[]; results: ContentBlock[] }[] = []
    let said: ContentBlock[] = []
    for (const block of message.content) {
      const answer = answered.get(block)
      if (answer) {
        const { result, answeredAt } = answer
        let round = rounds.at(-1)
        if (round?.answeredAt !== answeredAt || round.results.length >= callsPerMessage) {
          round = { answeredAt, said: [], results: [] }
          rounds.push(round)
        }
        round.said.push(...said, block)
        round.results.push(result)
        said = []
      } else if (block.type !== 'tool_use' && block.type !== 'tool_result') {
        const isAside = 'isBeforeResult' in block
        ;((isAside && rounds.at(-1)?.said) || said).push(block)
      }
    }

    // A text behind the last call is the answer to its results if the user speaks next. Otherwise the turn goes on behind
    // the results, and the text was said with the call.
    const last = rounds.at(-1)
    if (last && messages[last.answeredAt + 1]?.role !== 'user') last.said.push(...said.splice(0))
    return [
      ...rounds.flatMap(({ said, results }) => [
        { ...message, content: said },
        { ...message, role: 'user' as const, content: results },
      ]),
      ...(said.length || !rounds.length ? [{ ...message, content: said }] : []),
    ]
  })
}
