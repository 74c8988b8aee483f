/** Has the model write down what a part of a conversation was about. */

import { cutIntoPieces } from '#shared/text-pieces.ts'
import { unlessAborted } from '#shared/unless-aborted.ts'
import { guessTokensOf } from '../../../base/api/context.ts'
import { isTooLong } from '../../../base/api/failure-kind.ts'
import { leaveOutFiltered } from '../../../base/api/filtered-turns.ts'
import { tellHalfAnswers } from '../../../base/api/half-answers.ts'
import type {
  ContentBlock,
  TokenUsage,
  ToolResultBlock,
  ToolResultContent,
  ToolUseBlock,
  UnifiedMessage,
} from '../../../base/api/messages.ts'
import type { ProviderConfig } from '../../../base/api/provider.ts'
import { splitSubAgentHeader } from '../../../base/api/sub-agent-header.ts'
import { cutText } from '../../../base/cut-text.ts'
import { sleep } from '../../../base/pause.ts'
import { texts } from '../../../locales/texts.ts'
import { withoutOwnTags } from '../../bots/outside-text.ts'
import { getRetryDelay } from '../agent-request.ts'
import { askModel } from '../ask-model.ts'

const INPUT_LIMIT = 500
const RESULT_LIMIT = 800
/** A transcript may fill this share of the model's window: the rest is for the instructions and for the summary. */
const MOST_AT_ONCE = 0.6
/** In characters. A shorter transcript is not halved: a model that refuses it would refuse the halves, too. */
const SHORTEST_PART = 4000

interface SummaryOptions {
  signal: AbortSignal
  focus?: string | undefined
  contextLength?: number | undefined
  count(usage: TokenUsage): void
}

/** The model has written nothing. It is not asked again: that would cost as much, and mostly bring as little. */
class EmptySummaryError extends Error {
  override readonly name = 'EmptySummaryError'
}

/** A transcript that is too long to be read at once gets two summaries, one behind the other. */
export async function writeSummary(
  transcript: string,
  provider: ProviderConfig,
  options: SummaryOptions,
): Promise<string> {
  const { signal, focus, count, contextLength = Number.POSITIVE_INFINITY } = options
  const isLong = transcript.length > SHORTEST_PART
  if (isLong && guessTokensOf(transcript) > MOST_AT_ONCE * contextLength) return writeHalves()
  for (let attempt = 0; ; attempt++) {
    try {
      return await ask()
    } catch (error) {
      if (isLong && isTooLong(error)) return writeHalves()
      const delay = error instanceof EmptySummaryError ? undefined : getRetryDelay(error, attempt, false)
      if (delay === undefined || signal.aborted) throw error
      await unlessAborted(sleep(delay), signal)
    }
  }

  async function ask(): Promise<string> {
    const text = await askModel({
      config: { ...provider, thinkingEnabled: false },
      systemPrompt: say('systemPrompt'),
      text: say('compressRequest', {
        focusInstruction: focus ? say('specialFocus', { focusPrompt: focus }) : '',
        content: transcript,
      }),
      mayBeCutOff: true,
      signal,
      onUsage: count,
    })
    if (!text.trim()) throw new EmptySummaryError(say('emptyResultError'))
    // The summary may repeat tags from files and chats that the model has only read.
    return withoutOwnTags(text.trim())
  }

  async function writeHalves(): Promise<string> {
    const [first = '', ...rest] = cutIntoPieces(transcript, Math.ceil(transcript.length / 2))
    const earlier = await writeSummary(first, provider, options)
    const later = await writeSummary(rest.join(''), provider, options)
    return `${earlier}\n\n${later}`
  }
}

/**
 * Lines within a message are indented, so that only a message begins at the beginning of a line: in a file or a chat,
 * anybody may have written what looks like one.
 */
export function serializeMessages(messages: UnifiedMessage[]): string {
  return tellHalfAnswers(leaveOutFiltered(messages))
    .flatMap(({ role, content }) => {
      const parts = typeof content === 'string' ? [content] : content.map(serializeBlock)
      const said = parts.filter((part) => part.trim()).join('\n')
      return said ? `[${role.toUpperCase()}]: ${said.replace(LINE_END, '$&  ')}` : []
    })
    .join('\n\n')
}

const LINE_END = /\r\n|[\n\r\u2028\u2029]/g

/** A tool call with its result. */
export const serializeCall = (call: Omit<ToolUseBlock, 'type'>, content: ToolResultContent): string =>
  [
    serializeBlock({ type: 'tool_use', ...call }),
    serializeBlock({ type: 'tool_result', toolUseId: call.id, content }),
  ].join('\n')

function serializeBlock(block: ContentBlock): string {
  switch (block.type) {
    case 'text':
      return block.text
    case 'thinking':
    case 'reminder':
    case 'failure':
    case 'cut_off':
      return ''
    case 'tool_use': {
      const input = JSON.stringify(block.input).slice(0, INPUT_LIMIT)
      return say('toolCallLog', { name: block.name, input })
    }
    case 'tool_result': {
      const content = cutText(serializeResult(block), RESULT_LIMIT)
      return say('toolResultLog', { error: block.isError, content })
    }
    case 'image':
      return say('imageAttachment')
  }
}

export function serializeResult({ content }: ToolResultBlock): string {
  return typeof content === 'string'
    ? splitSubAgentHeader(content).body
    : content.map(serializeBlock).join('\n')
}

type SummaryText =
  | 'systemPrompt'
  | 'specialFocus'
  | 'compressRequest'
  | 'emptyResultError'
  | 'toolCallLog'
  | 'toolResultLog'
  | 'imageAttachment'

function say(key: SummaryText, values?: object): string {
  return texts.t(`contextCompression.${key}`, { ns: 'agent', ...values })
}
