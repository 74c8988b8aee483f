/*
 * Shows one background command from the agent store: its state, id, command line and folder, then
 * its output and the means to act on it. The output follows its end as it grows. Input, Ctrl+C and
 * stopping go to the store's actions by process id, and the result comes back through the same
 * store entry. Once the command no longer runs, its output stays readable while the buttons are
 * disabled.
 */
import { Send, Square, SquareTerminal } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { useFollowEnd } from '../../../hooks/use-follow-end.ts'
import { withValue } from '../../../locales/combine.ts'
import { useAgentStore } from '../../../stores/agent-store.ts'
import { CommandState } from '../../chat/tool-output/CommandState.tsx'
import { ProcessInput } from '../../chat/tool-output/ProcessInput.tsx'
import { toPlainText } from '../../chat/tool-output/shell-result.ts'
import { Button } from '../../ui/Button.tsx'
import { EmptyState } from '../../ui/EmptyState.tsx'

/**
 * The character that a terminal sends when Ctrl+C is pressed.
 */
const CTRL_C = '\u0003'

/** A command in the background: what it prints, and what can be said to it. */
export function TerminalDetailView({ processId }: { processId: string }) {
  const { t } = useTranslation('layout', { keyPrefix: 'detailPanel' })
  const { t: chat } = useTranslation('chat')
  const process = useAgentStore((state) => state.backgroundProcesses[processId])
  // The actions are taken without a subscription, as only the process entry above should cause a
  // redraw.
  const { sendBackgroundProcessInput, stopBackgroundProcess } = useAgentStore.getState()
  // The string serves as a sign of change, not as text to show. With the status in it, a command
  // that ends without printing anything more still changes the value. The optional chaining is
  // needed because the hook has to run before the check for a missing process.
  const output = useFollowEnd<HTMLPreElement>(`${process?.status} ${process?.output}`, true)
  // The store may have no entry for this id, and the fields below can be read only after this
  // check.
  if (!process) return <EmptyState icon={<SquareTerminal />} title={t('terminalNotFound')} />

  const { status, command, cwd } = process
  // Decides more than the buttons: with no output so far, a running command says that there is
  // none yet, a finished one that there was none.
  const isRunning = status === 'running'
  // Emptiness is judged after toPlainText, so output of which nothing readable remains counts as
  // none. Of the two ways to end a command, Ctrl+C travels as input, which a program may handle in
  // its own way, while the stop button goes through stopBackgroundProcess.
  return (
    <div className="flex flex-col gap-3 p-3">
      <div className="flex flex-col gap-1 text-xs text-ink-soft">
        <p className="flex flex-wrap items-center gap-2">
          <CommandState {...process} />
          <span>
            {withValue(t('processId'))}
            <code>{processId}</code>
          </span>
        </p>
        <p className="max-h-32 overflow-y-auto">
          {withValue(t('command'))}
          <code className="whitespace-pre-wrap">{command}</code>
        </p>
        {cwd && (
          <p>
            {withValue(t('workingDirectory'))}
            <code>{cwd}</code>
          </p>
        )}
      </div>
      <div className="ui-terminal">
        <div className="dark">
          {/* biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls, also by keyboard. */}
          <pre ref={output} tabIndex={0} className="workspace-terminal">
            {toPlainText(process.output) || chat(isRunning ? 'toolCall.noOutputYet' : 'toolCall.noOutput')}
          </pre>
        </div>
      </div>
      <div className="flex gap-2">
        <ProcessInput
          id={processId}
          isRunning={isRunning}
          hint={t('inputPlaceholder')}
          button={{ icon: <Send />, children: t('sendInput') }}
        />
      </div>
      <div className="flex gap-2">
        <Button
          disabled={!isRunning}
          onClick={() => void sendBackgroundProcessInput(processId, CTRL_C, false)}
        >
          {t('sendCtrlC')}
        </Button>
        <Button
          variant="stop"
          icon={<Square />}
          disabled={!isRunning}
          onClick={() => void stopBackgroundProcess(processId)}
        >
          {t('stopProcess')}
        </Button>
      </div>
    </div>
  )
}
