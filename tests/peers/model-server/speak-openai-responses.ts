/*
 * Turns the steps of an answer into numbered events about a list of items. Text and thinking
 * gather in the one open item until something else closes it, while a call is announced and
 * finished in one go. Finished items collect in `output`, whose length is the index of the item in
 * progress and which `end` sends again whole. Events take their sequence number when they are
 * built, so they must be built in the order in which they are sent.
 */
import { cutArguments, type NewId, type Speaker, sendEvent, type Usage } from './script.ts'

/** The Responses format: a list of items, each announced, filled and repeated whole, and all again at the end. */
export function speakOpenAIResponses(model: string, newId: NewId): Speaker {
  const response = { id: newId('resp_'), object: 'response', created_at: 1_760_000_000, model }
  const output: object[] = []
  let sequence = 0
  let open: { kind: 'text' | 'thinking'; id: string; content: string; signature?: string } | undefined
  // Holds for every message until the next `phase` call; while undefined, it drops out of the
  // JSON.
  let phase: string | undefined

  const send = (type: string, fields: object) =>
    sendEvent(type, { type, sequence_number: sequence++, ...fields })
  const added = (item: object) => send('response.output_item.added', { output_index: output.length, item })
  const done = (item: object) => {
    // Built before the push, because `output.length` is still this item's index: the first item
    // has 0 in all its events, and the push makes it 1 for the next.
    const event = send('response.output_item.done', { output_index: output.length, item })
    output.push(item)
    return event
  }
  const place = (id: string) => ({ item_id: id, output_index: output.length })

  const close = (): string[] => {
    if (!open) return []
    const { kind, id, content, signature } = open
    open = undefined
    if (kind === 'text') {
      const part = { type: 'output_text', text: content, annotations: [] }
      // `done` stands last because it moves the index on, and the two events before it still need
      // the old one.
      return [
        send('response.output_text.done', { ...place(id), content_index: 0, text: content }),
        send('response.content_part.done', { ...place(id), content_index: 0, part }),
        done({ id, type: 'message', status: 'completed', role: 'assistant', content: [part], phase }),
      ]
    }
    const part = { type: 'summary_text', text: content }
    // A thought without readable text gets an empty summary and no summary events, just the
    // finished item.
    const summary = content ? [part] : []
    const ended = [
      send('response.reasoning_summary_text.done', { ...place(id), summary_index: 0, text: content }),
      send('response.reasoning_summary_part.done', { ...place(id), summary_index: 0, part }),
    ]
    return [
      ...(content ? ended : []),
      done({ id, type: 'reasoning', summary, ...(signature && { encrypted_content: signature }) }),
    ]
  }

  const thinking = (delta: string, signature?: string) => {
    const events: string[] = []
    if (open?.kind !== 'thinking') {
      events.push(...close())
      const id = newId('rs_')
      open = { kind: 'thinking', id, content: '' }
      // The placeholder stands until the item is done, which then carries the real signature or no
      // `encrypted_content` at all.
      events.push(added({ id, type: 'reasoning', summary: [], encrypted_content: 'unfinished' }))
    }
    const { id } = open
    open.content += delta
    open.signature = signature
    if (delta)
      events.push(send('response.reasoning_summary_text.delta', { ...place(id), summary_index: 0, delta }))
    return signature ? [...events, ...close()] : events
  }

  return {
    begin: () =>
      ['response.created', 'response.in_progress'].map((type) =>
        send(type, { response: { ...response, status: 'in_progress', output: [], usage: null } }),
      ),
    text(delta) {
      const events: string[] = []
      if (open?.kind !== 'text') {
        events.push(...close())
        const id = newId('msg_')
        open = { kind: 'text', id, content: '' }
        const part = { type: 'output_text', text: '', annotations: [] }
        events.push(
          added({ id, type: 'message', status: 'in_progress', role: 'assistant', content: [], phase }),
          send('response.content_part.added', { ...place(id), content_index: 0, part }),
        )
      }
      open.content += delta
      return [...events, send('response.output_text.delta', { ...place(open.id), content_index: 0, delta })]
    },
    phase(name) {
      // Closes first, because the finished message still reports the old phase.
      const events = close()
      phase = name
      return events
    },
    thinking,
    // With no text there is no delta, and the data becomes the item's `encrypted_content`. If a
    // thinking item is open, the data completes that one.
    hiddenThinking: (data) => thinking('', data),
    // The caller's id becomes `call_id`, which results refer to; the item gets a separate `fc_` id
    // for its own events.
    tool({ id: call_id, name, args }) {
      const events = close()
      const id = newId('fc_')
      const item = { id, type: 'function_call', call_id, name }
      return [
        ...events,
        added({ ...item, status: 'in_progress', arguments: '' }),
        ...cutArguments(args).map((delta) =>
          send('response.function_call_arguments.delta', { ...place(id), delta }),
        ),
        send('response.function_call_arguments.done', { ...place(id), arguments: args }),
        done({ ...item, status: 'completed', arguments: args }),
      ]
    },
    error: ({ type, message }) => [send('error', { code: type, message, param: null })],
    // Any reason makes the response incomplete: `max_output_tokens` gives a `response.incomplete`
    // event with that reason, and none gives `response.completed`.
    end(usage, reason) {
      const events = close()
      const status = reason ? 'incomplete' : 'completed'
      const end = {
        status,
        incomplete_details: reason ? { reason } : null,
        output,
        usage: formatUsage(usage),
      }
      return [...events, send(`response.${status}`, { response: { ...response, ...end } })]
    },
  }
}

/**
 * An input of 100 with 80 cached and an output of 20 gives a total of 120, as the cached part is
 * already in the input.
 */
function formatUsage({ input, output, cacheRead = 0, reasoning = 0 }: Usage) {
  return {
    input_tokens: input,
    input_tokens_details: { cached_tokens: cacheRead },
    output_tokens: output,
    output_tokens_details: { reasoning_tokens: reasoning },
    total_tokens: input + output,
  }
}
