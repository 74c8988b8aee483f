/** What the wire formats share in building a request and sending it. */
import { fitPictures } from './fitted-pictures.ts'
import type { CutOff, TokenUsage, UnifiedMessage } from './messages.ts'
import type { ProviderConfig, StreamEvent, ToolDefinition } from './provider.ts'
import { giveWay, type Refusals, recallRefusals, rememberRefusals, withoutRefused } from './refusals.ts'
import type { ModelRequest, RequestBody } from './request-body.ts'
import { describeRequest } from './request-debug.ts'
import type { ServerSentEvent } from './server-sent-events.ts'
import { ApiStreamError, ipcStreamRequest } from './stream-request.ts'
import { type RequestClock, startClock } from './timing.ts'
import type { JsonObject } from './wire-json.ts'

/** Returns undefined at its end when the server has reported a failure. */
export type AnswerReader = AsyncGenerator<StreamEvent, AnswerEnd | undefined>

export interface AnswerEnd {
  /** The answer had begun, and stopped in the middle. */
  isBrokenOff: boolean
  /** In the server's own word. */
  stopReason: string | undefined
  explanation?: string | undefined
  usage: TokenUsage | undefined
}

const CUTS: [CutOff, RegExp][] = [
  ['length', /length|max_(output_)?tokens|context_window/i],
  ['filter', /filter|refusal|sensitive|safety|prohibited/i],
]
/**
 * Stop reasons of servers that could not go on. With "function_call_filter", Gemini has found a call that cannot be read.
 */
const FAILED = /error|insufficient|abort|function_call_filter|malformed/i

interface Question {
  messages: UnifiedMessage[]
  tools: ToolDefinition[]
  config: ProviderConfig
  signal?: AbortSignal | undefined
}

/** What differs from format to format. */
interface Exchange {
  /** Called for each attempt, since each refusal tells more of what the service does not take. */
  buildRequest(refusals: Refusals): Omit<ModelRequest, 'body'> & { body: JsonObject }
  writeBody(body: JsonObject): RequestBody
  readAnswer(events: AsyncIterable<ServerSentEvent>, clock: RequestClock): AnswerReader
}

/** Sends the request once more when the server refuses a part that it can do without. */
export async function* sendRequest(
  { messages, tools, config, signal = new AbortController().signal }: Question,
  { buildRequest, writeBody, readAnswer }: Exchange,
): AsyncGenerator<StreamEvent, void> {
  await fitPictures(messages, signal)
  const clock = startClock()
  const refusals = recallRefusals(config, messages)
  /** What was left out of the request, told only once the server has answered. */
  const missing: StreamEvent[] = []
  const build = (): ModelRequest => {
    const { body, ...request } = buildRequest(refusals)
    return { ...request, body: writeBody(withoutRefused(body, refusals)) }
  }
  while (true) {
    const request = build()
    if (request.url.startsWith('/'))
      throw new ApiStreamError(
        { message: 'No address', words: { reason: 'noAddress' } },
        describeRequest(request),
      )
    yield { type: 'request_debug', debugInfo: describeRequest(request) }
    // `ipcStreamRequest` notices only an abort that comes after its start.
    if (signal.aborted) return
    const hangUp = new AbortController()
    try {
      const events = ipcStreamRequest(request, AbortSignal.any([signal, hangUp.signal]))
      const end = yield* readAnswer(events, clock)
      // An abort looks like an answer that broke off, and is no failure.
      if (!end || signal.aborted) return
      rememberRefusals(config, refusals)
      yield* missing
      const { isBrokenOff, stopReason = '', explanation, usage } = end
      if (isBrokenOff || FAILED.test(stopReason)) {
        yield { type: 'error', error: { type: 'broken_off', message: 'The answer broke off' } }
        return
      }
      const cutOff = CUTS.find(([, words]) => words.test(stopReason))?.[0]
      const timing = clock.read(usage?.outputTokens ?? 0)
      yield {
        type: 'message_end',
        ...(cutOff && { cutOff }),
        ...(explanation && { explanation }),
        ...(usage && { usage }),
        timing,
      }
      return
    } catch (error) {
      if (!(error instanceof ApiStreamError)) throw error
      const body = request.body.value
      do {
        const change = giveWay({ messages, tools, config, body, failure: error }, refusals)
        if (!change) throw error
        if (typeof change === 'object') missing.push(change)
      } while (isSame(body, build().body.value))
    } finally {
      hangUp.abort()
    }
  }
}

const isSame = (one: JsonObject, other: JsonObject) => JSON.stringify(one) === JSON.stringify(other)
