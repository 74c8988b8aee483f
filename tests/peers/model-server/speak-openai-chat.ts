/*
 * Turns the steps of an answer into `data:` chunks that share one id. Nothing is opened or closed
 * here: the sole state is the count of calls, which numbers them and decides the usual finish
 * reason. The dialect changes only where thoughts and signatures are put. `end` sends the finish
 * reason, then the usage in a chunk without choices, then the `[DONE]` line.
 */
import { cutArguments, type NewId, type Speaker, type Usage } from './script.ts'
import { type Dialect, SIGNATURE } from './services.ts'

/** The Chat Completions format: unnamed chunks, each with what has been added. */
export function speakOpenAIChat(model: string, newId: NewId, dialect?: Dialect): Speaker {
  const id = newId('chatcmpl-')
  let calls = 0

  const send = (fields: object) =>
    `data: ${JSON.stringify({ id, object: 'chat.completion.chunk', created: 1_760_000_000, model, ...fields })}\n\n`
  const chunk = (delta: object, finish_reason: string | null = null) =>
    send({ choices: [{ index: 0, delta, logprobs: null, finish_reason }], usage: null })

  return {
    begin: () => [chunk({ role: 'assistant', content: '' })],
    text: (content) => [chunk({ content })],
    thinking(text) {
      if (dialect === 'parts')
        return [chunk({ content: [{ type: 'thinking', thinking: [{ type: 'text', text }] }] })]
      const detail = { type: 'reasoning.text', text, format: 'google-gemini-v1', index: 0 }
      if (dialect === 'details') return [chunk({ reasoning: text, reasoning_details: [detail] })]
      return [chunk({ reasoning_content: text })]
    },
    hiddenThinking: () => [],
    tool({ id, name, args }) {
      // Later pieces of a call carry this index but no id or name, so it alone ties them to their
      // call.
      const index = calls++
      const call = (fields: object) => chunk({ tool_calls: [{ index, ...fields }] })
      const signature = { extra_content: { google: { thought_signature: SIGNATURE } } }
      const begun = { id, type: 'function', function: { name, arguments: '' } }
      // Follows the arguments in the `details` dialect and names its call by `id`. It takes index
      // 1, since the readable thoughts use index 0.
      const detail = { type: 'reasoning.encrypted', data: SIGNATURE, id, index: 1 }
      return [
        call({ ...begun, ...(dialect === 'signed calls' && signature) }),
        ...cutArguments(args).map((piece) => call({ function: { arguments: piece } })),
        ...(dialect === 'details' ? [chunk({ reasoning_details: [detail] })] : []),
      ]
    },
    error: (error) => [`data: ${JSON.stringify({ error })}\n\n`],
    end: (usage, stop = calls ? 'tool_calls' : 'stop') => [
      chunk({}, stop),
      send({ choices: [], usage: formatUsage(usage) }),
      'data: [DONE]\n\n',
    ],
  }
}

/**
 * Cached and reasoning tokens are shares of the input and output, so the total leaves them out.
 */
function formatUsage({ input, output, cacheRead = 0, reasoning = 0 }: Usage) {
  return {
    prompt_tokens: input,
    completion_tokens: output,
    total_tokens: input + output,
    prompt_tokens_details: { cached_tokens: cacheRead },
    completion_tokens_details: { reasoning_tokens: reasoning },
  }
}
