/** The text that a chat gets, out of what its runs have left in the conversation. */
import { blocksOf, type ContentBlock, textsOf, type UnifiedMessage } from '../../base/api/messages.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import { toolRegistry } from '../agent/tool-registry.ts'
import { CANNOT_ANSWER } from './outside-text.ts'

export const findAnswers = (sessionId: string, ids: ReadonlySet<string>): UnifiedMessage[] =>
  useChatStore
    .getState()
    .getSessionMessages(sessionId)
    .filter(({ id }) => ids.has(id))

/** Puts a blank line between the texts of an answer, since tool calls came between them. */
export const readTexts = (answers: UnifiedMessage[]): string =>
  answers
    .flatMap(({ content }) => textsOf(content))
    .map((text) => text.trim())
    .filter(Boolean)
    .join('\n\n')

/** In Chinese and English, since the people of a chat may not speak the owner's language. */
const ENDINGS = {
  interrupted: '⚠️ 回复已中断。\nInterrupted.',
  stopped: '⚠️ 回复已停止。\nStopped.',
  length: '⚠️ 回复已达到长度上限，可能不完整。\nThis answer was cut off by its length limit.',
  filter: '⚠️ 回复被服务的内容过滤终止。\nThis answer was ended by the filter of its service.',
  rounds:
    '⚠️ 已达到轮数上限，任务可能尚未完成。\nStopped after as many rounds as allowed, perhaps unfinished.',
  team: '⚠️ 团队已停止。\nThe team was stopped.',
  failed: CANNOT_ANSWER,
  silent: '模型未返回文本回复，请检查当前模型配置。\nThe model gave no text. Please check its settings.',
}

/** The whole text of an answer, with a remark on how it was ended, unless it came to its own end. */
export function readWhole(
  answers: UnifiedMessage[],
  { isInterrupted, isGroup }: { isInterrupted: boolean; isGroup: boolean },
): string {
  const blocks = answers.flatMap(blocksOf)
  const text = readTexts(answers)
  // Only the end of the last message counts, since it went on where earlier ones were cut off.
  const remarks = answers
    .slice(-1)
    .flatMap(blocksOf)
    .flatMap((block) => {
      if (block.type === 'failure') return ENDINGS.failed
      return block.type === 'cut_off' && block.reason !== 'message' ? ENDINGS[block.reason] : []
    })
  if (isInterrupted) remarks.push(ENDINGS.interrupted)
  if (!text && !remarks.length) {
    if (isGroup) return ''
    return blocks.some(isDelivery) ? '✅' : ENDINGS.silent
  }
  return [text, ...remarks].filter(Boolean).join('\n\n')
}

/** True for a call with which the agent has sent a message by itself. */
const isDelivery = (block: ContentBlock): boolean =>
  block.type === 'tool_use' && toolRegistry.get(block.name)?.speaksInChat === true
