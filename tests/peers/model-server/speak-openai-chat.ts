import { cutArguments, type NewId, type Speaker, type Usage } from './script.ts'

/** The Chat Completions format: unnamed chunks, each with what has been added. */
export function speakOpenAIChat(model: string, newId: NewId): Speaker {
  const id = newId('chatcmpl-')
  let calls = 0

  const send = (fields: object) =>
    `data: ${JSON.stringify({ id, object: 'chat.completion.chunk', created: 1_760_000_000, model, ...fields })}\n\n`
  const chunk = (delta: object, finish_reason: string | null = null) =>
    send({ choices: [{ index: 0, delta, logprobs: null, finish_reason }], usage: null })

  return {
    begin: () => [chunk({ role: 'assistant', content: '' })],
    text: (content) => [chunk({ content })],
    thinking: (reasoning_content) => [chunk({ reasoning_content })],
    hiddenThinking: () => [],
    tool({ id, name, args }) {
      const index = calls++
      const call = (fields: object) => chunk({ tool_calls: [{ index, ...fields }] })
      return [
        call({ id, type: 'function', function: { name, arguments: '' } }),
        ...cutArguments(args).map((piece) => call({ function: { arguments: piece } })),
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

function formatUsage({ input, output, cacheRead = 0, reasoning = 0 }: Usage) {
  return {
    prompt_tokens: input,
    completion_tokens: output,
    total_tokens: input + output,
    prompt_tokens_details: { cached_tokens: cacheRead },
    completion_tokens_details: { reasoning_tokens: reasoning },
  }
}
