/**
 * What a service refuses by name is left out of the requests to it and to that model until the next start, and what it
 * misses is sent along. The conversation stays as it is, and another model gets all of it.
 */
import type { ContentBlock, UnifiedMessage } from '../messages.ts'
import type { ProviderConfig, StreamEvent, ToolDefinition } from '../provider.ts'
import type { Failure } from '../request-error.ts'
import type { JsonObject } from '../wire-json.ts'

export interface Refusals {
  /** Of the request, or of the messages in it. */
  fields: Set<string>
  /** Pictures, and thoughts of others. */
  blocks: WeakSet<ContentBlock>
  tools: Set<string>
  mostTools: number
  /** In tokens. */
  longestAnswer: number
  needs: Set<Need>
  /** What holds for as long as one question is being answered, by its id. */
  questions: Map<string, { longestAnswer?: number; mayNotThink?: boolean }>
}

export type Need = 'alternatingTurns' | 'shortCallIds' | 'thoughts' | 'signatures' | 'reasoningDetails'

const known = new Map<string, Refusals>()

export function refusalsOf(asked?: Pick<ProviderConfig, 'baseUrl' | 'model'>): Refusals {
  const name = `${asked?.baseUrl} ${asked?.model}`
  const refusals = known.get(name) ?? {
    fields: new Set(),
    blocks: new WeakSet(),
    tools: new Set(),
    mostTools: Infinity,
    longestAnswer: Infinity,
    needs: new Set(),
    questions: new Map(),
  }
  known.set(name, refusals)
  return refusals
}

export interface RefusedRequest {
  messages: UnifiedMessage[]
  tools: ToolDefinition[]
  body: JsonObject
  failure: Failure
}

/** Whether the request may succeed now. What its user has given and misses in it, he is told of. */
export type Lesson = boolean | Extract<StreamEvent, { type: 'left_out' }>
