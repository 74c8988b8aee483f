/*
 * Draws one tool call as a line that folds out into its body. Status, failure and output give
 * `useAutoOpen` its reason to open the card, and whether it is open then decides if the summary
 * shows. While the input still arrives, `Arriving` takes the place of the summary.
 */
import { memo, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { useKeptState } from '../../../hooks/use-kept-state.ts'
import { withNote } from '../../../locales/combine.ts'
import { StatusDot } from '../../ui/StatusDot.tsx'
import { Step } from '../../ui/Step.tsx'
import { shortPath } from '../diff/short-path.ts'
import { CallBody, hasBody } from './CallBody.tsx'
import { formatDuration, type ToolCallView } from './call-view.ts'
import { countLines, pathOf } from './tool-input.ts'
import { inputSummary, viewOf } from './tool-views.tsx'
import { useToolLabel } from './use-tool-label.ts'

/** A call on one line, which opens into what the tool was given and what it gave back. */
export const ToolCallCard = memo(function ToolCallCard(call: ToolCallView) {
  const { name, input, output, status, failure } = call
  const { t } = useTranslation('chat')
  const [isOpen, setOpen] = useAutoOpen(
    status === 'error' ||
      (status === 'unknown' && failure !== undefined) ||
      (output !== undefined && viewOf(name)?.opens === true) ||
      (name === 'Bash' && status === 'running'),
    call.toolUseId,
  )
  // An open card leaves its summary out, except for a call that was not permitted.
  return (
    <Step
      mark={<StatusDot status={status} label={t(`toolCall.callStatus.${status}`)} />}
      name={useToolLabel(name)}
      summary={
        status === 'streaming' ? (
          <Arriving name={name} input={input} />
        ) : (
          (!isOpen || failure?.reason === 'notPermitted') && inputSummary(name, input, output)
        )
      }
      facts={formatDuration(call)}
      open={isOpen}
      onOpenChange={setOpen}
    >
      {hasBody(call) && <CallBody call={call} />}
    </Step>
  )
})

/** Opens a card each time there is a reason to, and never closes it. */
function useAutoOpen(hasReason: boolean, id: string | undefined) {
  const [isOpen, setOpen] = useKeptState(id && `open ${id}`, hasReason)
  const [hadReason, setHadReason] = useState(hasReason)
  // Sets state while rendering, so React renders again at once; storing the new reason first ends
  // the loop. Only a change from false to true opens the card. A running `Bash` call that the user
  // has closed therefore stays closed when it fails, since its reason was true all along.
  if (hasReason !== hadReason) {
    setHadReason(hasReason)
    if (hasReason) setOpen(true)
  }
  return [isOpen, setOpen] as const
}

function Arriving({ name, input }: Pick<ToolCallView, 'name' | 'input'>) {
  const { t } = useTranslation('chat')
  const path = pathOf(input)
  if (name !== 'Write' || !path) return <i>{t('toolCall.receivingArgs')}</i>
  const file = t('toolCall.writing', { file: shortPath(path) })
  // The path can be there before the content, and then the file stands without a count of lines.
  if (typeof input.content !== 'string') return file
  return withNote(file, t('toolCall.lines', { count: countLines(input.content) }))
}
