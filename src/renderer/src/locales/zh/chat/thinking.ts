/*
 * Chinese texts for the model's thinking, with its length in seconds.
 */
import type * as en from '../../en/chat/thinking.ts'

export const thinking: typeof en.thinking = {
  thoughtFor: '思考了 {{seconds}} 秒',
  thinkingFor: '已思考 {{seconds}} 秒',
  thinkingEllipsis: '思考中…',
  thoughts: '思考过程',
}
