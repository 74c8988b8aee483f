/**
 * The tool calls of one session. A step takes the lists and gives the next ones, or the same when nothing changes. A call
 * that waits for approval keeps its whole input, since the user must be able to read all of what is to be allowed; the input
 * is shortened when the call leaves that list.
 */
import { ending } from '../chat/call-endings.ts'
import { limitToolCall } from './tool-call-limits.ts'
import type { ToolCallState } from './tool-calls.ts'

export interface SessionToolCalls {
  /** Waiting for approval, oldest first. */
  pending: ToolCallState[]
  /** In every other status, oldest first. */
  executed: ToolCallState[]
  /** What the user has allowed during the run, since he last refused something. */
  approvedToolNames: string[]
}

const LIST_LIMIT = 300

export const NO_TOOL_CALLS: SessionToolCalls = { pending: [], executed: [], approvedToolNames: [] }

/** Adds the call, or lays it over the one with its id; its status says in which list it stands. */
export function addCall(lists: SessionToolCalls, call: ToolCallState): SessionToolCalls {
  const isPending = call.status === 'pending_approval'
  const limited = isPending ? call : limitToolCall(call)
  // `input`, `output` and `failure` are set even when they are missing: those of an earlier call with this id must not
  // remain.
  const next = { ...limited, input: limited.input, output: limited.output, failure: limited.failure }
  const earlier = findCall(lists, call.id)
  return place(lists, earlier ? layOver(earlier, next) : next, isPending)
}

export function updateCall(
  lists: SessionToolCalls,
  id: string,
  patch: Partial<ToolCallState>,
): SessionToolCalls {
  const earlier = findCall(lists, id)
  if (!earlier) return lists
  if (!lists.pending.includes(earlier)) return place(lists, layOver(earlier, limitToolCall(patch)), false)
  const next = layOver(earlier, patch)
  const isPending = next.status === 'pending_approval'
  return place(lists, isPending ? next : limitToolCall(next), isPending)
}

/** Once allowed, a tool need not ask again during this run. */
export function answerCall(
  lists: SessionToolCalls,
  { id, name, requiresApproval }: ToolCallState,
  isAllowed: boolean,
): SessionToolCalls {
  if (!isAllowed) {
    const next = updateCall(lists, id, { status: 'error', failure: ending('denied') })
    return { ...next, approvedToolNames: [] }
  }
  const next = updateCall(lists, id, { status: 'running' })
  if (requiresApproval === 'each time') return next
  return { ...next, approvedToolNames: [...new Set([...lists.approvedToolNames, name])] }
}

/** Answers the same call when the patch changes nothing, so that nothing is drawn or saved again. */
export function layOver(call: ToolCallState, patch: Partial<ToolCallState>): ToolCallState {
  const fields = Object.keys(patch) as (keyof ToolCallState)[]
  return fields.every((field) => isSame(call[field], patch[field])) ? call : { ...call, ...patch }
}

/** Puts the call in place of the one with its id, or at the end. */
export function put<Item extends { id: string }>(list: Item[], item: Item, limit: number): Item[] {
  const index = list.findLastIndex(({ id }) => id === item.id)
  if (list[index] === item) return list
  return index < 0 ? [...list, item].slice(-limit) : list.with(index, item)
}

function place(lists: SessionToolCalls, call: ToolCallState, isPending: boolean): SessionToolCalls {
  const pending = isPending ? put(lists.pending, call, LIST_LIMIT) : without(lists.pending, call.id)
  const executed = isPending ? without(lists.executed, call.id) : put(lists.executed, call, LIST_LIMIT)
  if (pending === lists.pending && executed === lists.executed) return lists
  return { ...lists, pending, executed }
}

function without(list: ToolCallState[], id: string): ToolCallState[] {
  return list.some((call) => call.id === id) ? list.filter((call) => call.id !== id) : list
}

function findCall({ pending, executed }: SessionToolCalls, id: string): ToolCallState | undefined {
  return executed.findLast((call) => call.id === id) ?? pending.findLast((call) => call.id === id)
}

/** Inputs and outputs are made anew for every update, so they are compared by what they hold. */
function isSame(stored: unknown, value: unknown): boolean {
  if (Object.is(stored, value)) return true
  if (typeof stored !== 'object' || typeof value !== 'object') return false
  try {
    return JSON.stringify(stored) === JSON.stringify(value)
  } catch {
    return false
  }
}
