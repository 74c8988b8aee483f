/*
 * Draws a shell command with its output, its state and the buttons to stop or unfold it. The
 * stored output is parsed first; a background process that the agent store holds for the same call
 * then takes precedence over it. What was printed is turned into plain text and translated, and
 * this one text is what gets measured, counted, copied and cut.
 */
import { Square } from 'lucide-react'
import { useMemo, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { formatTokens } from '../../../base/api/usage.ts'
import { useDebouncedTokens } from '../../../hooks/use-debounced-tokens.ts'
import { useFollowEnd } from '../../../hooks/use-follow-end.ts'
import { formatNumber } from '../../../locales/combine.ts'
import { findProcessOfCall } from '../../../stores/agent/background-processes.ts'
import { EARLIER_OUTPUT } from '../../../stores/agent/latest-output.ts'
import { useAgentStore } from '../../../stores/agent-store.ts'
import { Button } from '../../ui/Button.tsx'
import { CopyButton } from '../../ui/CopyButton.tsx'
import { TerminalPlate } from '../../ui/Plate.tsx'
import type { ToolCallView } from '../tool-call/call-view.ts'
import { countLines } from '../tool-call/tool-input.ts'
import { CommandState } from './CommandState.tsx'
import { ProcessControls } from './ProcessControls.tsx'
import { readShellResult, toPlainText, translateStop } from './shell-result.ts'

/**
 * Serves both as the limit above which an output is folded and as the length of the tail that a
 * folded one still shows.
 */
const SHORT_LENGTH = 1000

export interface BashOutputBlockProps extends Pick<ToolCallView, 'toolUseId' | 'status'> {
  command: string
  output: string
}

/** A command with what it prints, and what can be done about it while it runs. */
export function BashOutputBlock({ command, output, toolUseId = '', status }: BashOutputBlockProps) {
  const { t } = useTranslation(['chat', 'common'])
  const [isWhole, setWhole] = useState(false)
  const result = useMemo(() => readShellResult(output), [output])
  // Looked up by the id of the call, so the block changes with the process even after the call
  // itself has given its result.
  const process = useAgentStore((state) => findProcessOfCall(state.backgroundProcesses, toolUseId))
  // Asks only whether the call has an entry, not what it holds. The entry alone does not bring up
  // the stop button: the call must also be running and have no background process, which has
  // controls of its own.
  const canStop = useAgentStore((state) => toolUseId in state.foregroundShellExecByToolUseId)

  // With `||`, a process that has printed nothing yet falls back to the text of the result; `??`
  // would keep its empty string.
  const printed = process?.output || result.text
  // Depends on `t` as well, so that a change of language translates the text again.
  const text = useMemo(() => translateStop(toPlainText(printed), t), [printed, t])
  // Measured after the conversion, in the same text that is cut: 1000 characters are shown whole,
  // while of 1001 the last 1000 appear below a line of dots.
  const isLong = text.length > SHORT_LENGTH
  const lines = useMemo(() => countLines(text), [text])
  // One source gives both status and exit code. They are never mixed, so a process without an exit
  // code does not borrow that of the result.
  const state = process ?? result
  // The status of the call, not of the process: it decides on the text for an empty output, while
  // `ProcessControls` goes by the process.
  const isRunning = status === 'running'
  // A command that still waits for approval, or was refused, has no output to show.
  const hasBegun = output !== '' || isRunning
  const box = useFollowEnd<HTMLPreElement>(text, isRunning)
  return (
    <TerminalPlate
      command={command}
      facts={
        <>
          {t('toolCall.terminal')}
          <CommandState {...state} />
          {result.processId && <span className="font-mono">{result.processId}</span>}
          {text && !text.startsWith(EARLIER_OUTPUT) && <span>{t('toolCall.lines', { count: lines })}</span>}
          {text && <CopyButton iconOnly text={text} />}
        </>
      }
      footer={
        (process || (canStop && isRunning) || isLong) && (
          <>
            {process && <ProcessControls id={process.id} isRunning={process.status === 'running'} />}
            {!process && canStop && isRunning && (
              <Button
                variant="stop"
                size="sm"
                icon={<Square aria-hidden />}
                onClick={() => useAgentStore.getState().abortForegroundShellExec(toolUseId)}
              >
                {t('toolCall.stopProcess')}
              </Button>
            )}
            {isLong && (
              <Button variant="ghost" size="sm" aria-expanded={isWhole} onClick={() => setWhole(!isWhole)}>
                {isWhole ? t('common:action.showLess') : <ShowAll text={text} lines={lines} />}
              </Button>
            )}
          </>
        )
      }
    >
      {hasBegun && (
        <pre ref={box} className="output-terminal">
          {isLong && !isWhole ? `...\n${text.slice(-SHORT_LENGTH)}` : text}
          {!text && (
            <span className="text-ink-faint">
              {t(isRunning ? 'toolCall.noOutputYet' : 'toolCall.noOutput')}
            </span>
          )}
        </pre>
      )}
    </TerminalPlate>
  )
}

/**
 * A component of its own, so that tokens are counted only while this label is on show: not for a
 * short output, nor for one already unfolded.
 */
function ShowAll({ text, lines }: { text: string; lines: number }) {
  const { t } = useTranslation('chat')
  const tokens = useDebouncedTokens(text)
  // Until the tokens of the output are counted, its length is given in characters.
  if (tokens === 0) return t('toolCall.showAll', { chars: formatNumber(text.length), lines })
  return t('toolCall.showAllTokens', { tokens: formatTokens(tokens), lines })
}
