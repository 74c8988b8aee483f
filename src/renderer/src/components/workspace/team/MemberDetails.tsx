/*
 * Lays out what an opened member row holds: facts, error, task, live text, tool calls, a message
 * field and a stop button. The member's status decides which parts appear. `streamingText` serves
 * twice: as the thinking while the member works, and as its last output once it has stopped.
 */
import { Bot, ClipboardList, Clock, Square, Wrench, Zap } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { formatTokens } from '../../../base/api/usage.ts'
import { useFollowEnd } from '../../../hooks/use-follow-end.ts'
import { abortTeammate } from '../../../lib/agent/teams/team-context.ts'
import type { TeamMember, TeamTask } from '../../../stores/team/teams.ts'
import { Badge } from '../../ui/Badge.tsx'
import { Button } from '../../ui/Button.tsx'
import { Collapsible } from '../../ui/Collapsible.tsx'
import { Spinner } from '../../ui/Spinner.tsx'
import { StepError } from '../../ui/Step.tsx'
import { ToolCallList } from '../ToolCallList.tsx'
import { MessageInput } from './MessageInput.tsx'

/**
 * Counted in UTF-16 units from the end, because the newest words matter while text streams in: of
 * 1000 characters, an ellipsis and the last 600 are shown.
 */
const THINKING_SHOWN = 600
const OUTPUT_SHOWN = 300

/**
 * Keyed by the task's status; `label` is the last part of a key under `common:status`. The `as
 * const` keeps the labels literal, so the key built from them can be checked against the known
 * translations. A new status needs an entry here, or reading its label fails.
 */
const TASK_STATUS = {
  pending: { label: 'pending', tone: undefined },
  in_progress: { label: 'active', tone: 'info' },
  completed: { label: 'done', tone: 'success' },
} as const

/**
 * Shared with the row, which passes these on unchanged and adds the elapsed time. `task` is
 * undefined when no task of the team matches the member's current one.
 */
export interface MemberProps {
  sessionId: string | undefined
  member: TeamMember
  task: TeamTask | undefined
}

export function MemberDetails({ sessionId, member, task, elapsed }: MemberProps & { elapsed: string }) {
  const { t } = useTranslation('tavrin')
  const { id, name, status, toolCalls, streamingText: text, error } = member
  // The live parts hang on this. A working member shows its text if it has any; with neither text
  // nor tool calls it shows a spinner, so the details never look idle. The message field is
  // rendered in both cases and hides itself when it has no use, which lets a half-written message
  // outlast the member's work.
  const isWorking = status === 'working'
  return (
    <div className="flex flex-col gap-2">
      <MemberFacts member={member} elapsed={elapsed} />
      {error && <StepError>{error}</StepError>}
      {task && <CurrentTask task={task} isLeft={task.status === 'in_progress' && status === 'stopped'} />}
      {isWorking && text && <Thinking text={text} />}
      {isWorking && !text && !toolCalls.length && (
        <p className="flex items-center gap-2 text-ink-faint">
          <Spinner className="size-3.5" /> {t('team.working')}
        </p>
      )}
      {toolCalls.length > 0 && (
        <Collapsible
          title={
            <span className="flex items-center gap-2">
              <Wrench aria-hidden className="size-3.5 text-ink-faint" />
              {t('team.toolCallsLabel')} <Badge>{toolCalls.length}</Badge>
            </span>
          }
        >
          <ToolCallList calls={toolCalls} />
        </Collapsible>
      )}
      <MessageInput sessionId={sessionId} target={name} isHeard={isWorking} />
      {isWorking && (
        <Button
          variant="stop"
          size="sm"
          className="self-start"
          icon={<Square />}
          onClick={() => abortTeammate(id)}
        >
          {t('team.stopMember', { name })}
        </Button>
      )}
      {status === 'stopped' && text && (
        <div>
          <h5 className="workspace-heading">{t('team.lastOutput')}</h5>
          <p className="workspace-text">
            {text.length > OUTPUT_SHOWN ? `${text.slice(-OUTPUT_SHOWN)}…` : text}
          </p>
        </div>
      )}
    </div>
  )
}

/**
 * Leaves out what would tell nothing: the model `default`, an iteration of 0 and a token sum of 0.
 * The number of tool calls is shown even when it is 0.
 */
function MemberFacts({ member, elapsed }: Pick<MemberProps, 'member'> & { elapsed: string }) {
  const { t } = useTranslation(['tavrin', 'common'])
  const { model, iteration, toolCalls, usage } = member
  // Input and output are added up: 1200 and 300 give 1500. Missing usage counts as 0, which hides
  // the figure.
  const tokens = usage ? usage.inputTokens + usage.outputTokens : 0
  return (
    <p className="workspace-facts">
      {model !== 'default' && (
        <span>
          <Bot aria-hidden /> {model}
        </span>
      )}
      {iteration > 0 && <span>{t('team.iter', { count: iteration })}</span>}
      <span>{t('team.toolCalls', { count: toolCalls.length })}</span>
      <span>
        <Clock aria-hidden /> {elapsed}
      </span>
      {tokens > 0 && (
        <span>
          <Zap aria-hidden /> {formatTokens(tokens)} {t('common:unit.tokens')}
        </span>
      )}
    </p>
  )
}

/** `isLeft` says that the task was begun, and nobody goes on with it. */
function CurrentTask({ task: { status, subject }, isLeft }: { task: TeamTask; isLeft: boolean }) {
  const { t } = useTranslation(['tavrin', 'common', 'chat'])
  // A task left behind still has the status `in_progress`, whose label here would say that it is
  // active. That is why `isLeft` replaces this badge with a neutral one.
  const { label, tone } = TASK_STATUS[status]
  return (
    <div>
      <p className="flex items-center gap-1.5 text-xs text-ink-faint">
        <ClipboardList aria-hidden className="size-3.5" /> {t('team.task')}
        {isLeft ? (
          <Badge>{t('chat:toolCall.callStatus.unknown')}</Badge>
        ) : (
          <Badge tone={tone}>{t(`common:status.${label}`)}</Badge>
        )}
      </p>
      <p className="mt-0.5">{subject}</p>
    </div>
  )
}

function Thinking({ text }: { text: string }) {
  const { t } = useTranslation('tavrin')
  // Gets the whole text, not the shortened one: past the limit the shown part keeps the same
  // length, while the whole text goes on growing.
  const box = useFollowEnd<HTMLParagraphElement>(text, true)
  return (
    <div>
      <h5 className="workspace-heading flex items-center gap-1.5">
        <Spinner className="size-3" /> {t('team.thinking')}
      </h5>
      <p ref={box} className="workspace-text max-h-32">
        {text.length > THINKING_SHOWN ? `…${text.slice(-THINKING_SHOWN)}` : text}
      </p>
    </div>
  )
}
