/** What calls do, in words: short on the lines of their cards, whole in the question for approval. */
import type { TFunction } from 'i18next'
import { callsEverybody } from '../../../lib/tools/bots/feishu-tools.ts'
import type { permission } from '../../../locales/en/chat/permission.ts'
import { useCronStore } from '../../../stores/job-store.ts'
import { findCurrentChat, nameBot, nameChat } from '../../bots/name-chat.ts'
import { scheduleInWords } from '../../jobs/schedule-words.ts'
import { shortPath } from '../diff/short-path.ts'
import { pathOf, textOf } from './tool-input.ts'

type Input = Record<string, unknown>

/** Nothing while the input lacks what it needs. */
export type Line = (input: Input) => string | undefined
export type Ask = (input: Input, t: TFunction<'chat'>) => string

const isGiven = (value: unknown) => value !== undefined && value !== null && value !== ''

export const lineOfText =
  (field: string, length: number, before = ''): Line =>
  (input) =>
    isGiven(input[field]) ? before + textOf(input[field]).slice(0, length) : undefined

export function lineOfFile(input: Input): string {
  const { edits, explanation } = input
  const count = Array.isArray(edits) ? ` (${edits.length} edits)` : ''
  const why = typeof explanation === 'string' ? ` — ${explanation.slice(0, 50)}` : ''
  return shortPath(pathOf(input)) + count + why
}

export const lineOfTask: Line = ({ taskId, status }) =>
  isGiven(taskId) ? `#${textOf(taskId)}${isGiven(status) ? ` → ${textOf(status)}` : ''}` : undefined

export const lineOfJob = (what: string) => lineOfText('jobId', Infinity, `${what}: `)

export function lineOfSchedule({ name, schedule }: Input): string {
  const { kind, expr } = (schedule ?? {}) as Input
  if (!isGiven(name)) return textOf(kind)
  return `${textOf(name)} (${textOf(kind)}${expr ? ` ${textOf(expr)}` : ''})`
}

/** The ids at their beginning say nothing. */
export function lineOfBotCall({ content, text, file_path: file, filter, chat_id: chatId }: Input): string {
  const said = textOf(content ?? text ?? filter ?? '').replace(/\s+/g, ' ')
  return (file ? shortPath(textOf(file)) : said.slice(0, 80)) || textOf(chatId ?? '')
}

/** Each of the summaries takes what it needs. */
export const askAbout =
  (summary: keyof typeof permission.summaries): Ask =>
  (input, t) =>
    t(`permission.summaries.${summary}`, {
      file: pathOf(input),
      pattern: textOf(input.pattern),
      folder: textOf(input.path ?? '.'),
      subject: textOf(input.subject),
      taskId: textOf(input.taskId),
      status: input.status ? ` → ${textOf(input.status)}` : '',
    })

/** To whom it goes, and all that it says. */
export const askAboutMessage: Ask = (input, t) => {
  const { plugin_id: bot, chat_id: chat = findCurrentChat(bot) } = input
  const { content, file_path: file, text } = input
  const place = chat === undefined ? nameBot(bot) : `${nameBot(bot)} → ${nameChat(bot, chat)}`
  const lines = [
    place,
    ...(callsEverybody(input) ? [t('bots.everybody')] : []),
    '',
    textOf(content ?? file ?? text),
  ]
  return lines.join('\n')
}

/** Which bot does it; the rest is for its platform. */
export const askAboutBot: Ask = ({ plugin_id: bot, ...rest }) =>
  [nameBot(bot), '', ...Object.entries(rest).map(([name, value]) => `${name}: ${textOf(value)}`)].join('\n')

/** Which job is changed, and when it runs from then on. */
export function tellJob({ jobId, schedule, patch }: Input): string {
  const job = useCronStore.getState().jobs.find(({ id }) => id === jobId)
  const words = scheduleInWords(Object(schedule ?? Object(patch).schedule))
  return [job?.name, words].filter((part) => part).join(' · ')
}
