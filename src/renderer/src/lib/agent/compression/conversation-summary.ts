/** Has the model write down what a part of a conversation was about. */

import type { ContentBlock, ToolResultBlock, UnifiedMessage } from '../../../base/api/messages.ts'
import type { ProviderConfig } from '../../../base/api/provider.ts'
import { splitSubAgentHeader } from '../../../base/api/sub-agent-header.ts'
import { texts } from '../../../locales/texts.ts'
import { cutText } from '../../../stores/agent/tool-call-limits.ts'
import { askModel } from '../ask-model.ts'

const TIME_LIMIT_MS = 120_000
const INPUT_LIMIT = 500
const RESULT_LIMIT = 800

export async function callSummarizer(
  transcript: string,
  provider: ProviderConfig,
  { signal, focus }: { signal?: AbortSignal | undefined; focus?: string | undefined } = {},
): Promise<string> {
  const focusInstruction = focus ? say('specialFocus', { focusPrompt: focus }) : ''
  const limit = AbortSignal.timeout(TIME_LIMIT_MS)
  const summary = await askModel({
    config: { ...provider, thinkingEnabled: false },
    systemPrompt: say('systemPrompt'),
    text: say('compressRequest', { focusInstruction, content: transcript }),
    mayBeCutOff: true,
    signal: signal ? AbortSignal.any([signal, limit]) : limit,
  })
  if (!summary.trim()) throw new Error(say('emptyResultError'))
  return summary.trim()
}

export function serializeMessages(messages: UnifiedMessage[]): string {
  return messages
    .flatMap(({ role, content }) => {
      const parts = typeof content === 'string' ? [content] : content.map(serializeBlock)
      const said = parts.filter((part) => part.trim()).join('\n')
      return said ? `[${role.toUpperCase()}]: ${said}` : []
    })
    .join('\n\n')
}

function serializeBlock(block: ContentBlock): string {
  switch (block.type) {
    case 'text':
      return block.text
    case 'thinking':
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

export const serializeResult = ({ content }: ToolResultBlock): string =>
  typeof content === 'string' ? splitSubAgentHeader(content).body : JSON.stringify(content)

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
