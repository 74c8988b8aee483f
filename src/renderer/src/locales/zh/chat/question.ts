/*
 * Chinese texts for questions put to the user in the chat, from waiting to answered.
 */
import type * as en from '../../en/chat/question.ts'

export const question: typeof en.question = {
  waiting: '等待回答',
  answered: '已回答',
  answeredInPart: '部分问题已回答，其余见后面的消息',
  answeredEarly: '已回答，前面的步骤完成后转达',
  unanswered: '未回答',
  previous: '上一题',
  next: '下一题',
  submit: '提交',
  other: '其他',
  typeAnswer: '输入你的回答…',
}
