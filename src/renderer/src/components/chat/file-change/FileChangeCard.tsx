/*
 * Shows one file-changing call as a step: its header gives the file, the line counts and the
 * state, its body the change itself. The body is either a notice of deletion, the written content,
 * or one diff for each edit that has arrived. Name and `replaced` choose the icon and the basic
 * tone, and the status then overrides that tone, differently for the header and for the body. The
 * edits are derived from the input on each render, so the card grows with a call that is still
 * arriving.
 */
import { CircleCheck, CircleX, FileCode, FilePen, FilePlus, FileX, LoaderCircle } from 'lucide-react'
import { memo, useContext } from 'react'
import { useTranslation } from 'react-i18next'
import { shortenText } from '../../../base/cut-text.ts'
import { withValue } from '../../../locales/combine.ts'
import { shortName } from '../../preview/file-name.ts'
import { Badge, type Tone } from '../../ui/Badge.tsx'
import { Plate } from '../../ui/Plate.tsx'
import { StatusDot } from '../../ui/StatusDot.tsx'
import { Step, StepError } from '../../ui/Step.tsx'
import { InlineDiff } from '../diff/InlineDiff.tsx'
import { shortPath } from '../diff/short-path.ts'
import { formatDuration, type ToolCallView } from '../tool-call/call-view.ts'
import { failureText } from '../tool-call/failure-text.ts'
import { pathOf, textOf } from '../tool-call/tool-input.ts'
import { IsStoredContext, useOpenWhile } from '../use-open-while.ts'
import { ChangeStats } from './ChangeStats.tsx'
import { editsOf, hasArrived } from './edits.ts'
import { WrittenFile } from './WrittenFile.tsx'

/**
 * In characters, for the message below the step.
 */
const LONGEST_FAILURE = 500

/**
 * A name that is not listed gets the plain file icon and no tone.
 */
const LOOKS = new Map<string, { Icon: typeof FilePen; tone: Tone }>([
  ['Write', { Icon: FilePlus, tone: 'success' }],
  ['Edit', { Icon: FilePen, tone: 'warning' }],
  ['MultiEdit', { Icon: FilePen, tone: 'warning' }],
  ['Delete', { Icon: FileX, tone: 'danger' }],
])

/** A file that the agent writes, changes or deletes, with what it does to it. */
export const FileChangeCard = memo(function FileChangeCard(call: ToolCallView) {
  const { t } = useTranslation('chat')
  const { name, input, status, failure, replaced } = call
  // The condition holds for every status but "completed", so failed and interrupted calls count as
  // ones to keep open too.
  const [isOpen, setOpen] = useOpenWhile(status !== 'completed', useContext(IsStoredContext), call.toolUseId)
  // A call that replaced a text looks like an edit, whatever its name: a "Write" over an existing
  // file gets the pen and the warning tone instead of the green plus.
  const look = LOOKS.get(replaced ? 'Edit' : name)
  const Icon = look?.Icon ?? FileCode
  const isWaiting = status === 'waiting'
  // No colour where nothing is known to have changed: the call was interrupted, or still waits.
  const tone = status === 'unknown' || isWaiting ? undefined : look?.tone
  // Empty until the path has arrived; the header then shows a placeholder instead of a name and is
  // not marked as a file.
  const path = pathOf(input)
  const duration = formatDuration(call)
  // The failure stands outside the step, so that it does not depend on whether the step is open.
  return (
    <div>
      <Step
        tone={status === 'error' ? 'danger' : tone}
        mark={
          isWaiting ? (
            <StatusDot status={status} label={t('toolCall.callStatus.waiting')} />
          ) : (
            <Icon aria-hidden />
          )
        }
        name={path ? <span title={path}>{shortName(path)}</span> : <i>{t('toolCall.receivingArgs')}</i>}
        isFile={path !== ''}
        summary={shortPath(path) !== shortName(path) && <span title={path}>{shortPath(path)}</span>}
        badge={
          status === 'unknown' ? (
            <Badge>{t('toolCall.callStatus.unknown')}</Badge>
          ) : (
            // Only a completed call has certainly made or deleted the file.
            status === 'completed' && !replaced && <Outcome name={name} />
          )
        }
        facts={
          <>
            <ChangeStats name={name} input={input} replaced={replaced} />
            {duration}
          </>
        }
        end={<StatusIndicator status={status} />}
        isRunning={status === 'running'}
        open={isOpen}
        onOpenChange={setOpen}
      >
        <Change call={call} tone={toneOf(status) ?? tone} />
      </Step>
      {failure && (
        <div className="ui-hanging">
          <StepError>{shortenText(failureText(failure), LONGEST_FAILURE)}</StepError>
        </div>
      )}
    </div>
  )
})

/**
 * For other names this gives `false`, which React renders as nothing. The caller leaves it out for
 * a replaced file, since that one is not new.
 */
function Outcome({ name }: Pick<ToolCallView, 'name'>) {
  const { t } = useTranslation('chat')
  if (name === 'Write') return <Badge tone="success">{t('fileChange.new')}</Badge>
  return name === 'Delete' && <Badge tone="danger">{t('fileChange.deleted')}</Badge>
}

function Change({ call, tone }: { call: ToolCallView; tone: Tone | undefined }) {
  const { t } = useTranslation('chat')
  const { name, input, status, replaced } = call
  // For a "Write" there is an edit only if the old text can be put back together: the content
  // "a\nX\nc" with "b" kept for the one character at 2 gives "a\nb\nc" as the old text.
  const edits = editsOf(call)
  if (name === 'Delete') return <p className="text-danger">{t('fileChange.fileWillBeDeleted')}</p>
  // Reached by a new file, and by an overwritten one whose old text was not kept. There is nothing
  // to compare then, so the whole content is shown, with a note in the second case.
  if (name === 'Write' && !edits.length) {
    const content = textOf(input.content)
    return (
      <>
        {replaced && <p className="mb-1 text-xs text-ink-faint">{t('fileChange.oldTextMissing')}</p>}
        {content && (
          <WrittenFile
            path={pathOf(input)}
            content={content}
            isStreaming={status === 'streaming'}
            tone={tone}
          />
        )}
      </>
    )
  }
  // An edit that removes "a" and puts nothing in its place shows no diff while it streams, because
  // the empty text may still be arriving; with the next status the diff appears. Explanations are
  // shown only where several edits need telling apart.
  return (
    <div className="flex flex-col gap-1.5">
      {edits.map((edit, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: edits are only ever added at the end
        <div key={index}>
          {edits.length > 1 && edit.explanation !== undefined && (
            <p className="text-xs text-ink-faint">
              {withValue(t('toolCall.edit', { number: index + 1, total: edits.length }), edit.explanation)}
            </p>
          )}
          {hasArrived(edit, status) && (
            <Plate tone={tone}>
              <InlineDiff oldText={edit.oldText} newText={edit.newText} />
            </Plate>
          )}
        </div>
      ))}
      {replaced?.missingLines && (
        <p className="text-xs text-ink-faint">
          {t('fileChange.oldLinesMissing', { count: replaced.missingLines })}
        </p>
      )}
    </div>
  )
}

function StatusIndicator({ status }: Pick<ToolCallView, 'status'>) {
  const { t } = useTranslation('chat')
  const label = t(`toolCall.callStatus.${status}`)
  switch (status) {
    case 'streaming':
      return <LoaderCircle aria-label={label} className="ui-spinner text-agent" />
    case 'pending_approval':
      return <LoaderCircle aria-label={label} className="ui-spinner text-warning" />
    case 'running':
      return <LoaderCircle aria-label={label} className="ui-spinner text-info" />
    case 'completed':
      return <CircleCheck aria-label={label} className="text-success" />
    case 'error':
      return <CircleX aria-label={label} className="text-danger" />
    // Both are told at the other end of the header: "waiting" by the dot in place of the icon,
    // "unknown" by a badge.
    case 'waiting':
    case 'unknown':
      return null
  }
}

/**
 * Gives way to the tone of the call where it returns `undefined`. The body of a new file is thus
 * "agent" while streaming, "info" while running and "success" once completed; the header takes
 * only "danger" from the status.
 */
function toneOf(status: ToolCallView['status']): Tone | undefined {
  if (status === 'streaming') return 'agent'
  if (status === 'running') return 'info'
  return status === 'error' ? 'danger' : undefined
}
