import { useTranslation } from 'react-i18next'
import { NOT_PERMITTED } from '../../../lib/tools/file-reach.ts'
import { RefusedCall } from '../../bots/RefusedCall.tsx'
import { StepError } from '../../ui/Step.tsx'
import { DiffBlock } from '../diff/DiffBlock.tsx'
import { hasArrived } from '../file-change/edits.ts'
import { WrittenFile } from '../file-change/WrittenFile.tsx'
import { BashOutputBlock } from '../tool-output/BashOutputBlock.tsx'
import { outputAsString } from '../tool-output/output-content.ts'
import { TaskCreateInputBlock } from '../tool-output/TaskOutputBlocks.tsx'
import { ToolOutput } from '../tool-output/ToolOutput.tsx'
import type { ToolCallView } from './call-view.ts'
import { failureText, isEndedEarly } from './failure-text.ts'
import { MultiEditList } from './MultiEditList.tsx'
import { hasInput, StructuredInput } from './StructuredInput.tsx'
import { pathOf, textOf } from './tool-input.ts'

/** What hangs below the line of a call. */
export function CallBody({ call }: { call: ToolCallView }) {
  const { t } = useTranslation('chat')
  if (call.error === NOT_PERMITTED) return <RefusedCall name={call.name} />
  return (
    <div className="call-body">
      {call.name === 'Bash' ? (
        <Command call={call} />
      ) : (
        <>
          <CallInput call={call} />
          <ToolOutput call={call} />
        </>
      )}
      {call.error && (
        <div className="call-error">
          <StepError title={isEndedEarly(call.error) ? undefined : t('error.label')}>
            {failureText(call.error, t)}
          </StepError>
        </div>
      )}
    </div>
  )
}

export function hasBody({ input, output, error }: ToolCallView): boolean {
  return hasInput(input) || output !== undefined || error !== undefined
}

/** One plate for both: the command is the title of what it prints. */
function Command({ call: { toolUseId, input, output, status } }: { call: ToolCallView }) {
  const { t } = useTranslation('chat')
  const { description, timeout } = input
  return (
    <>
      {description ? <p className="text-ink-soft">{textOf(description)}</p> : null}
      {timeout ? (
        <p className="text-xs text-ink-faint">{t('toolCall.timeout', { ms: textOf(timeout) })}</p>
      ) : null}
      <BashOutputBlock
        command={textOf(input.command)}
        output={outputAsString(output) ?? ''}
        toolUseId={toolUseId}
        status={status}
      />
    </>
  )
}

function CallInput({ call: { name, input, status, output } }: { call: ToolCallView }) {
  const path = pathOf(input)
  const { edits, content } = input
  const isEdit = name === 'Edit' || name === 'MultiEdit'
  const [oldText, newText] = [textOf(input.old_string), textOf(input.new_string)]
  if (isEdit && (oldText || newText)) {
    if (!hasArrived({ oldText, newText }, status)) return null
    return <DiffBlock oldStr={oldText} newStr={newText} filePath={path} />
  }
  if (name === 'MultiEdit' && Array.isArray(edits)) return <MultiEditList edits={edits} filePath={path} />
  if (name === 'Write' && content) {
    return <WrittenFile path={path} content={textOf(content)} isStreaming={status === 'streaming'} hasTitle />
  }
  if (name === 'TaskCreate' && input.subject) return <TaskCreateInputBlock input={input} />
  // The title of its result says the same.
  if (name === 'Read' && output !== undefined && Object.keys(input).length === 1) return null
  return <StructuredInput name={name} input={input} />
}
