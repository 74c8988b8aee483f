/**
 * The tool calls of one answer while they arrive, sometimes several at the same time. Each format tells them apart in its
 * own way, by the `key` here. Who reads the events goes by the id, which every call gets, also where its server gives none.
 * An input stays a text until `lib/agent/tool-input.ts` reads it.
 */
import type { StreamEvent } from './provider.ts'
import { isObject, type JsonObject, parseObject, textOf } from './wire-json.ts'

interface CallPart {
  id?: unknown
  name?: unknown
  /** The next piece of the input. */
  piece?: unknown
  attached?: JsonObject | undefined
  /** Some servers send the input at once, with the call's beginning or its end. */
  wholeInput?: unknown
}

interface OpenCall {
  /** The call's id in the events; empty until the first of them. */
  id: string
  serverId: string
  name: string
  input: string
  wholeInput: string
  attached: JsonObject | undefined
}

const EMPTY: OpenCall = { id: '', serverId: '', name: '', input: '', wholeInput: '', attached: undefined }

export function createCallReader() {
  const open = new Map<unknown, OpenCall>()
  const ids = new Set<string>()

  function* tell(call: OpenCall): Generator<StreamEvent> {
    if (call.id) return
    call.id = call.serverId
    for (let count = 1; !call.id || ids.has(call.id); count++) call.id = `${call.serverId || 'call'}_${count}`
    ids.add(call.id)
    yield { type: 'tool_call_start', toolCallId: call.id, toolName: call.name }
    if (call.input) yield { type: 'tool_call_delta', toolCallId: call.id, argumentsDelta: call.input }
  }

  function* end(key: unknown): Generator<StreamEvent> {
    const call = open.get(key)
    if (!call) return
    open.delete(key)
    yield* tell(call)
    const toolCallInput = call.wholeInput && !parseObject(call.input) ? call.wholeInput : call.input
    const attached = call.attached && { attached: { call: call.attached } }
    yield { type: 'tool_call_end', toolCallId: call.id, toolName: call.name, toolCallInput, ...attached }
  }

  return {
    isOpen: (key: unknown) => open.has(key),

    /** Whether a call to which the server gave this id has been passed on already. */
    knows: (id: unknown) => ids.has(textOf(id) ?? ''),

    *add(key: unknown, { id, name, piece, wholeInput, attached }: CallPart): Generator<StreamEvent> {
      const call = open.get(key) ?? { ...EMPTY }
      const added = textOf(piece) ?? ''
      open.set(key, call)
      call.serverId ||= textOf(id) ?? ''
      call.name ||= textOf(name) ?? ''
      // Some gateways first send `{}`, the empty input with which Claude's calls begin, and then the real input.
      if (call.input === '{}' && added.startsWith('{')) call.input = ''
      call.input += added
      call.attached = attached ?? call.attached
      call.wholeInput = writeInput(wholeInput) || call.wholeInput
      if (call.id && added) yield { type: 'tool_call_delta', toolCallId: call.id, argumentsDelta: added }
      else if (call.name) yield* tell(call)
    },

    /** Whether another call begins here under the same key: some servers number all calls of an answer alike. */
    isAnother(key: unknown, { id, name }: CallPart): boolean {
      const call = open.get(key)
      // Other servers give a call a new id with every piece, but its name only once.
      if (!call || !name) return false
      return id && call.serverId ? id !== call.serverId : parseObject(call.input) !== undefined
    },

    end,

    *endAll(): Generator<StreamEvent> {
      for (const key of [...open.keys()]) yield* end(key)
    },
  }
}

function writeInput(given: unknown): string {
  if (!isObject(given)) return textOf(given) ?? ''
  return Object.keys(given).length ? JSON.stringify(given) : ''
}
