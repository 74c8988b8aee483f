/** What calls do, in words: short on the lines of their cards, whole in the question for approval. */
import type { TFunction } from 'i18next'
import type { CronSchedule } from '#shared/services/jobs.ts'
import { callsEverybody } from '../../../lib/tools/bots/feishu-tools.ts'
import { readWishedSchedule } from '../../../lib/tools/job-schedule.ts'
import { withNote } from '../../../locales/combine.ts'
import type { permission } from '../../../locales/en/chat/permission.ts'
import type { toolCall } from '../../../locales/en/chat/tool-call.ts'
import { texts } from '../../../locales/texts.ts'
import { nameBot } from '../../../stores/bot-store.ts'
import { useCronStore } from '../../../stores/job-store.ts'
import { findCurrentChat, nameChat } from '../../bots/name-chat.ts'
import { readExpression } from '../../jobs/read-expression.ts'
import { scheduleInWords } from '../../jobs/schedule-words.ts'
import { shortPath } from '../diff/short-path.ts'
import { parseJson } from '../tool-output/parse-output.ts'
import { pathOf, textOf } from './tool-input.ts'

type Input = Record<string, unknown>

/** Undefined while the input lacks what the line needs. Some inputs have only an id, and the output has the name. */
export type Line = (input: Input, output?: unknown) => string | undefined
export type Ask = (input: Input, t: TFunction<'chat'>) => string

const isGiven = (value: unknown) => value !== undefined && value !== null && value !== ''

export const lineOfText =
  (field: string, length: number, before = ''): Line =>
  (input) =>
    isGiven(input[field]) ? before + textOf(input[field]).slice(0, length) : undefined

type Words = Exclude<keyof typeof toolCall.line, 'scheduleKind'>
export const say = (line: Words, values?: { text?: string; file?: string; count?: number }): string =>
  texts.t(`toolCall.line.${line}`, { ns: 'chat', ...values })

/** A line that says what is done, and with what. */
export const lineOfAct =
  (act: Words, field: string): Line =>
  (input) =>
    isGiven(input[field]) ? say(act, { text: textOf(input[field]) }) : undefined

export function lineOfFile(input: Input): string {
  const { edits, explanation } = input
  const file = shortPath(pathOf(input))
  const why = typeof explanation === 'string' ? ` — ${explanation.slice(0, 50)}` : ''
  return (Array.isArray(edits) ? say('edits', { file, count: edits.length }) : file) + why
}

export const lineOfTask: Line = ({ taskId, status }) =>
  isGiven(taskId) ? `#${textOf(taskId)}${isGiven(status) ? ` → ${textOf(status)}` : ''}` : undefined

export const lineOfRemovedJob: Line = ({ jobId }, output) => {
  const { name = jobId } = Object(Object(parseJson(textOf(output))).removed)
  return isGiven(name) ? say('removeJob', { text: textOf(name) }) : undefined
}

export function lineOfSchedule({ name, schedule }: Input): string {
  const { kind, every, expr } = Object(schedule) as Partial<CronSchedule>
  const named =
    kind === 'at' || kind === 'every' || kind === 'cron'
      ? texts.t(`toolCall.line.scheduleKind.${kind}`, { ns: 'chat' })
      : textOf(kind)
  if (!isGiven(name)) return named
  const period = kind === 'every' && scheduleInWords({ kind, every })
  return withNote(textOf(name), period || [named, textOf(expr)].filter(Boolean).join(' '))
}

/** Describes a bot's call by its text or file, since the ids in its input tell the user nothing. */
export function lineOfBotCall({ content, text, file_path: file, filter, chat_id: chatId }: Input): string {
  const said = textOf(content ?? text ?? filter ?? '').replace(/\s+/g, ' ')
  return (file ? shortPath(textOf(file)) : said.slice(0, 80)) || textOf(chatId ?? '')
}

/** Every summary gets the same values, and uses those that it needs. */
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

/** Asks about a bot's message: to whom it goes, and its full text. */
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

/**
 * Asks about any other call of a bot. Only the bot's id is replaced by its name: the other fields are meant for its
 * platform.
 */
export const askAboutBot: Ask = ({ plugin_id: bot, ...rest }) =>
  [nameBot(bot), '', ...Object.entries(rest).map(([name, value]) => `${name}: ${textOf(value)}`)].join('\n')

/** What the user decides about, in words, and the fields of the input that these words leave out. */
export interface Told {
  facts: string
  rest: Input
}

/** When the job runs. */
export function tellNewJob(input: Input): Told {
  const { schedule, ...rest } = input
  const facts = isGiven(schedule) ? scheduleInWords(readSchedule(schedule)) : undefined
  // An unusual cron expression has no words, and `facts` may then hold only its time zone: the expression itself must show
  // as well.
  const isTold =
    facts && !(Object(schedule).kind === 'cron' && !readExpression(textOf(Object(schedule).expr)))
  return { facts: facts ?? '', rest: isTold ? rest : input }
}

/** Which job is changed, and when it runs from then on. */
export function tellChangedJob(input: Input): Told {
  const { jobId, patch } = input
  const job = useCronStore.getState().jobs.find(({ id }) => id === jobId)
  if (typeof patch !== 'object' || patch === null) return { facts: job?.name ?? '', rest: input }
  const { facts, rest } = tellNewJob(patch as Input)
  return {
    facts: [job?.name, facts].filter(Boolean).join(' · '),
    rest: { ...(!job && { jobId }), ...rest },
  }
}

/** Reads the schedule of a call. Times such as "+10m" count from now. */
function readSchedule(schedule: unknown): CronSchedule {
  try {
    return readWishedSchedule(schedule)
  } catch {
    // A schedule that can't be read makes the call fail, and the failure says why.
    return Object(schedule)
  }
}
