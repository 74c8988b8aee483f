/*
 * Turns the steps of an answer into server-sent events, with at most one content block open at a
 * time. Text and thinking go on filling an open block of their own type; anything else closes it
 * and starts the next number. Calls and hidden thoughts open and close a block in one go. The
 * numbering and the open block live in the closure, so each answer needs a speaker of its own,
 * with `begin` first and `end` last.
 */
import { cutArguments, type NewId, type Speaker, sendEvent } from './script.ts'

/** The Messages format: numbered blocks, each opened, filled and closed. */
export function speakAnthropic(model: string, newId: NewId): Speaker {
  let index = -1
  let open: string | undefined
  let calledTool = false

  const close = () => {
    const wasOpen = open !== undefined
    open = undefined
    return wasOpen ? [sendEvent('content_block_stop', { type: 'content_block_stop', index })] : []
  }
  const start = (type: string, block: object) => {
    // Must come before the number goes up, because the stop event carries the number of the block
    // that ends.
    const events = close()
    index++
    open = type
    const content_block = { type, ...block }
    return [
      ...events,
      sendEvent('content_block_start', { type: 'content_block_start', index, content_block }),
    ]
  }
  const delta = (fields: object) =>
    sendEvent('content_block_delta', { type: 'content_block_delta', index, delta: fields })

  return {
    begin: (usage) => [
      sendEvent('message_start', {
        type: 'message_start',
        message: {
          id: newId('msg_'),
          type: 'message',
          role: 'assistant',
          model,
          content: [],
          stop_reason: null,
          stop_sequence: null,
          usage: {
            input_tokens: usage.input,
            cache_creation_input_tokens: usage.cacheWrite ?? 0,
            cache_read_input_tokens: usage.cacheRead ?? 0,
            output_tokens: 1,
          },
        },
      }),
      sendEvent('ping', { type: 'ping' }),
    ],
    text: (text) => [
      ...(open === 'text' ? [] : start('text', { text: '' })),
      delta({ type: 'text_delta', text }),
    ],
    // A signature ends its block, so a thought that follows gets a new one. An empty thought with
    // a signature sends the signature delta alone.
    thinking: (thinking, signature) => [
      ...(open === 'thinking' ? [] : start('thinking', { thinking: '', signature: '' })),
      ...(thinking ? [delta({ type: 'thinking_delta', thinking })] : []),
      ...(signature ? [delta({ type: 'signature_delta', signature }), ...close()] : []),
    ],
    hiddenThinking: (data) => [...start('redacted_thinking', { data }), ...close()],
    // An empty piece goes first, so even empty arguments give one delta; 30 characters give pieces
    // of 0, 12, 12 and 6.
    tool({ id, name, args }) {
      calledTool = true
      return [
        ...start('tool_use', { id, name, input: {} }),
        ...['', ...cutArguments(args)].map((piece) =>
          delta({ type: 'input_json_delta', partial_json: piece }),
        ),
        ...close(),
      ]
    },
    error: (error) => [sendEvent('error', { type: 'error', error })],
    end: (usage, stop = calledTool ? 'tool_use' : 'end_turn') => [
      ...close(),
      sendEvent('message_delta', {
        type: 'message_delta',
        delta: { stop_reason: stop, stop_sequence: null },
        usage: { output_tokens: usage.output },
      }),
      sendEvent('message_stop', { type: 'message_stop' }),
    ],
  }
}
