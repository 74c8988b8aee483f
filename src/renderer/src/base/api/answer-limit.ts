/**
 * A broken model can repeat itself without end, and all that it says is stored and sent again with each later message.
 * Its answer ends here before the conversation becomes too heavy to go on.
 */
import type { APIProvider, StreamEvent } from './provider.ts'

/** In characters: several times what the most talkative model may say in one answer. */
export const LONGEST_ANSWER = 2_000_000

export class EndlessAnswerError extends Error {
  override readonly name = 'EndlessAnswerError'
  constructor() {
    super('The answer grew without end and was stopped')
  }
}

/** Passes an answer on up to the limit; then the request is cancelled and the answer fails. */
export function limitAnswers(provider: APIProvider): APIProvider {
  return {
    ...provider,
    async *sendMessage(messages, tools, config, signal) {
      const hangUp = new AbortController()
      const stop = signal ? AbortSignal.any([signal, hangUp.signal]) : hangUp.signal
      let left = LONGEST_ANSWER
      for await (const event of provider.sendMessage(messages, tools, config, stop)) {
        left -= lengthOf(event)
        if (left < 0) {
          hangUp.abort()
          throw new EndlessAnswerError()
        }
        yield event
      }
    },
  }
}

function lengthOf(event: StreamEvent): number {
  if (event.type === 'text_delta') return event.text.length
  if (event.type === 'thinking_delta') return event.thinking.length
  return event.type === 'tool_call_delta' ? event.argumentsDelta.length : 0
}
