/** Keeps what people have written to bots until it is answered, and what bots have to say until it is delivered. */
import type { PluginSessionTask } from '#shared/services/bots.ts'
import { findAll, run } from './query.ts'

export interface KeptQuestion {
  task: PluginSessionTask
  /** How often a page has been given the question. */
  attempts: number
}

export interface KeptAnswer {
  id: string
  pluginId: string
  chatId: string
  /** The messages that are not delivered yet. A long reply is sent as several. */
  pieces: string[]
  /** The conversation, and the message in it, that hold the same text. */
  sessionId?: string | undefined
  messageId?: string | undefined
  createdAt: number
}

interface Row {
  content: string
}

const read = <Kept>(rows: Row[]): Kept[] => rows.map(({ content }) => JSON.parse(content))

export const listQuestions = (botId: string): KeptQuestion[] =>
  read(findAll('SELECT content FROM bot_questions WHERE plugin_id = ? ORDER BY created_at, rowid', botId))

export function putQuestion(question: KeptQuestion): void {
  const { taskId, sessionId, pluginId, receivedAt } = question.task
  run(
    `INSERT INTO bot_questions (id, session_id, plugin_id, created_at, content) VALUES (?, ?, ?, ?, ?)
     ON CONFLICT (id) DO UPDATE SET content = excluded.content`,
    ...[taskId, sessionId, pluginId, receivedAt, JSON.stringify(question)],
  )
}

export const deleteQuestion = (taskId: string): void => run('DELETE FROM bot_questions WHERE id = ?', taskId)

export const listAnswers = (botId: string): KeptAnswer[] =>
  read(findAll('SELECT content FROM bot_answers WHERE plugin_id = ? ORDER BY created_at, rowid', botId))

export function putAnswer(answer: KeptAnswer): void {
  const { id, pluginId, createdAt } = answer
  run(
    `INSERT INTO bot_answers (id, plugin_id, created_at, content) VALUES (?, ?, ?, ?)
     ON CONFLICT (id) DO UPDATE SET content = excluded.content`,
    ...[id, pluginId, createdAt, JSON.stringify(answer)],
  )
}

export const deleteAnswer = (id: string): void => run('DELETE FROM bot_answers WHERE id = ?', id)
export const deleteAnswersOf = (botId: string): void =>
  run('DELETE FROM bot_answers WHERE plugin_id = ?', botId)
