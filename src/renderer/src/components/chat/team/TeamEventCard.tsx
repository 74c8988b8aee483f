/*
 * Draws one team action as a small box: an icon, a title that says what was done or tried, and one
 * line of summary. The tool's name picks the look from a table and the summary from a switch, so a
 * new tool needs an entry in both. Most summaries come from the input; that of a deletion needs
 * the output. A failure changes the tone and title and adds its text below.
 */
import type { TFunction } from 'i18next'
import { MessageSquare, Trash2, UserRoundPlus, UsersRound } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { withNote, withValue } from '../../../locales/combine.ts'
import { Badge } from '../../ui/Badge.tsx'
import { ToneBox } from '../../ui/ToneBox.tsx'
import type { ToolCardProps } from '../tool-call/call-view.ts'
import { failureText } from '../tool-call/failure-text.ts'
import { textOf } from '../tool-call/tool-input.ts'

/**
 * Each "done" value is used as a key twice, under teamEvent and under teamEvent.attempt for failed
 * calls, so both texts must exist.
 */
const toolConfig = {
  TeamCreate: { icon: UsersRound, done: 'teamCreated', tone: 'accent' },
  SendMessage: { icon: MessageSquare, done: 'messageSent', tone: 'accent' },
  TeamDelete: { icon: Trash2, done: 'teamDeleted', tone: undefined },
  Task: { icon: UserRoundPlus, done: 'teammateSpawned', tone: 'accent' },
} as const

const isConfigured = (name: string): name is keyof typeof toolConfig => name in toolConfig

/** What the agent does with its team. How the team itself stands, the team panel shows. */
export function TeamEventCard({ name, input, output, failure }: ToolCardProps) {
  const { t } = useTranslation('chat')
  // A tool that is not in the table shows its bare name as the title, with the UsersRound icon and
  // no tone.
  const config = isConfigured(name) ? toolConfig[name] : undefined
  const Icon = config?.icon ?? UsersRound
  const summary = summarize({ name, input, output }, t)
  return (
    <ToneBox
      tone={failure ? 'danger' : config?.tone}
      mark={<Icon aria-hidden />}
      title={
        <>
          {config ? t(failure ? `teamEvent.attempt.${config.done}` : `teamEvent.${config.done}`) : name}{' '}
          {failure && <Badge tone="danger">{t('teamEvent.failed')}</Badge>}
        </>
      }
    >
      {summary && (
        <span className="block truncate" title={summary}>
          {summary}
        </span>
      )}
      {failure && failureText(failure)}
    </ToneBox>
  )
}

function summarize(
  { name, input, output }: Pick<ToolCardProps, 'name' | 'input' | 'output'>,
  t: TFunction<'chat'>,
): string {
  // Empty parts are dropped before joining, so the dash appears only between two texts.
  const describe = (subject: unknown) =>
    [textOf(subject), textOf(input.description)].filter(Boolean).join(' — ')
  switch (name) {
    case 'TeamCreate':
      return describe(input.team_name)
    case 'Task':
      return describe(input.name)
    case 'SendMessage':
      // A message without a recipient is shown as sent to all. Its text is cut to 80 characters
      // here, so the tooltip holds no more than that either.
      return withValue(
        `→ ${textOf(input.recipient) || t('teamEvent.all')}`,
        textOf(input.content).slice(0, 80),
      )
    case 'TeamDelete': {
      // The name and the counts are known only from the output, so there is no summary until it
      // arrives.
      if (output === undefined) return ''
      // Output that cannot be read falls back to an empty name and 0 of 0 tasks.
      const { team_name = '', tasks_completed = 0, tasks_total = 0 } = parseOutput(output) ?? {}
      return withNote(
        textOf(team_name),
        t('teamEvent.tasksDone', { completed: tasks_completed, total: tasks_total }),
      )
    }
    default:
      return ''
  }
}

/**
 * JSON.parse throws on plain text, which would break the render; such output counts as having no
 * data.
 */
function parseOutput(output: ToolCardProps['output']): Record<string, unknown> | undefined {
  try {
    return typeof output === 'string' ? JSON.parse(output) : undefined
  } catch {
    return undefined
  }
}
