/** What a call does, on the line of its closed card. */
import { shortPath } from '../diff/short-path.ts'
import { pathOf, textOf } from './tool-input.ts'

type Input = Record<string, unknown>

/**
 * Falls back to the first field only when `summarize` gives undefined. An empty string from it
 * stands, because `??` does not replace one.
 */
export function inputSummary(name: string, input: Input): string {
  return summarize(name, input) ?? summarizeFirstField(input)
}

/** Nothing for tools without a form of their own, and while the input lacks what the form needs. */
function summarize(name: string, input: Input): string | undefined {
  // Zero and false count as present, so a `taskId` of 0 gives "#0".
  const has = (field: string) => input[field] !== undefined && input[field] !== null && input[field] !== ''
  const file = () => shortPath(pathOf(input))
  // The length differs by caller: `MultiEdit` allows 40 characters instead of 50, as its line also
  // holds the number of edits.
  const why = (length: number) =>
    typeof input.explanation === 'string' ? ` — ${input.explanation.slice(0, length)}` : ''
  switch (name) {
    case 'Bash':
      return has('command') ? textOf(input.command).slice(0, 80) : undefined
    case 'Read':
    case 'Write':
    case 'LS':
      return file()
    case 'Edit':
      return file() + why(50)
    case 'MultiEdit':
      return `${file()}${Array.isArray(input.edits) ? ` (${input.edits.length} edits)` : ''}${why(40)}`
    case 'Delete':
      return `delete: ${file()}`
    case 'Glob':
      return has('pattern') ? `pattern: ${textOf(input.pattern)}` : undefined
    case 'Grep':
      return has('pattern') ? `grep: ${textOf(input.pattern)}` : undefined
    case 'TaskCreate':
      return has('subject') ? textOf(input.subject).slice(0, 60) : undefined
    case 'TaskUpdate':
      return has('taskId')
        ? `#${textOf(input.taskId)}${has('status') ? ` → ${textOf(input.status)}` : ''}`
        : undefined
    case 'TaskGet':
      return has('taskId') ? `#${textOf(input.taskId)}` : undefined
    case 'TaskList':
      return 'list tasks'
    case 'CronAdd':
      return summarizeSchedule(input, has('name'))
    case 'CronUpdate':
      return has('jobId') ? `update: ${textOf(input.jobId)}` : undefined
    case 'CronRemove':
      return has('jobId') ? `remove: ${textOf(input.jobId)}` : undefined
    case 'CronList':
      return 'list cron jobs'
    case 'AskUserQuestion': {
      // A value that is no array, or an empty one, leaves `first` undefined and leads to the
      // general text.
      const [first] = Array.isArray(input.questions) ? input.questions : []
      return first ? textOf(first.question).slice(0, 60) : 'asking user...'
    }
    case 'Task':
      return `[${textOf(input.subagent_type ?? '?')}] ${textOf(input.description).slice(0, 50)}`
    default:
      return /^(Plugin|Feishu)/.test(name) ? summarizeBotCall(input) : undefined
  }
}

/** The ids at their beginning say nothing. */
function summarizeBotCall({ content, text, file_path: file, filter, chat_id: chatId }: Input): string {
  // Takes the first field that is neither null nor undefined, and folds line breaks and runs of
  // spaces so that the text fits one line. A file goes before this text, and the chat id serves
  // when both come out empty.
  const said = textOf(content ?? text ?? filter ?? '').replace(/\s+/g, ' ')
  return (file ? shortPath(textOf(file)) : said.slice(0, 80)) || textOf(chatId ?? '')
}

function summarizeSchedule({ name, schedule }: Input, hasName: boolean): string {
  // A missing or null schedule becomes an empty object, since destructuring it would throw.
  const { kind, expr } = (schedule ?? {}) as Input
  if (!hasName) return textOf(kind)
  // The name "Report" with kind "cron" and expression "0 9 * * *" gives "Report (cron 0 9 * * *)".
  return `${textOf(name)} (${textOf(kind)}${expr ? ` ${textOf(expr)}` : ''})`
}

function summarizeFirstField(input: Input): string {
  // An empty input leaves `value` undefined, which `textOf` then has to turn into text.
  const [value] = Object.values(input)
  const text = textOf(value)
  // A text of 60 characters stays whole; one of 61 is cut to 60 and gets the ellipsis.
  return text.length > 60 ? `${text.slice(0, 60)}…` : text
}
