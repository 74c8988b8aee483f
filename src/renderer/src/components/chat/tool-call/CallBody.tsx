/*
 * Draws the details of a tool call: its input, its output and its failure. Bash has a form of its
 * own that joins command and output, other tools get the input view registered for their name, or
 * a plain list of fields. A call that was not permitted shows just the refusal.
 */
import { useTranslation } from 'react-i18next'
import { isEnding } from '../../../stores/chat/call-endings.ts'
import { RefusedCall } from '../../bots/RefusedCall.tsx'
import { StepError } from '../../ui/Step.tsx'
import { BashOutputBlock } from '../tool-output/BashOutputBlock.tsx'
import { outputAsString } from '../tool-output/output-content.ts'
import { ToolOutput } from '../tool-output/ToolOutput.tsx'
import type { ToolCallView } from './call-view.ts'
import { failureText } from './failure-text.ts'
import { AllFields, hasInput } from './StructuredInput.tsx'
import { textOf } from './tool-input.ts'
import { viewOf } from './tool-views.tsx'

/** What hangs below the line of a call. */
export function CallBody({ call }: { call: ToolCallView }) {
  const { t } = useTranslation('chat')
  const { failure } = call
  // Returns before the body is built, so neither input nor output of such a call is shown.
  if (failure?.reason === 'notPermitted') return <RefusedCall name={call.name} />
  // An exit code draws no error box here, though other failures do. Those that isEnding accepts
  // carry no error label, as they are shown without that title.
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
      {failure && failure.reason !== 'exitCode' && (
        <div className="call-error">
          <StepError title={isEnding(failure) ? undefined : t('error.label')}>
            {failureText(failure)}
          </StepError>
        </div>
      )}
    </div>
  )
}

/**
 * Tells whether there is anything to show below the line. An empty string as output counts, since
 * only undefined means that none has come.
 */
export function hasBody({ input, output, failure }: ToolCallView): boolean {
  return hasInput(input) || output !== undefined || failure !== undefined
}

/** The command and its output share one plate, with the command as its title. */
function Command({ call: { toolUseId, input, output, status } }: { call: ToolCallView }) {
  const { t } = useTranslation('chat')
  // Both come from the model's input and may be of any type, so they pass through textOf before
  // they are drawn. The ternaries below give null for a timeout of 0, where && would print the 0.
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

function CallInput({ call }: { call: ToolCallView }) {
  // There are three cases: a view with its own Input draws it, a view without one lists the fields
  // with isOwn true, and a tool without a view lists them with isOwn false.
  const view = viewOf(call.name)
  return view?.Input ? (
    <view.Input call={call} />
  ) : (
    <AllFields input={call.input} isOwn={view !== undefined} />
  )
}
