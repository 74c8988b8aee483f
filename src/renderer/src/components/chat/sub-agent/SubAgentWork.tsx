import { Wrench, Zap } from 'lucide-react'
import { createElement } from 'react'
import { useTranslation } from 'react-i18next'
import { toolCards } from '../../../features/tool-cards.ts'
import { useFollowEnd } from '../../../hooks/use-follow-end.ts'
import { Spinner } from '../../ui/Spinner.tsx'
import { Step, StepError } from '../../ui/Step.tsx'
import { MarkdownContent } from '../markdown/MarkdownContent.tsx'
import { failureText } from '../tool-call/failure-text.ts'
import { ToolCallCard } from '../tool-call/ToolCallCard.tsx'
import type { SubAgentRunView } from './sub-agent-run.ts'

interface SubAgentWorkProps {
  name: string
  run: SubAgentRunView
  areCallsOpen: boolean
  onCallsOpenChange(open: boolean): void
  isResultOpen: boolean
  onResultOpenChange(open: boolean): void
}

/** The sub-agent's own steps and words. */
export function SubAgentWork({
  name,
  run,
  areCallsOpen,
  onCallsOpenChange,
  isResultOpen,
  onResultOpenChange,
}: SubAgentWorkProps) {
  const { t } = useTranslation('chat')
  const { state, toolCalls, text, hasResult } = run
  const isRunning = state === 'running'
  return (
    <>
      {toolCalls.length > 0 && (
        <Step
          mark={<Wrench aria-hidden />}
          name={t('subAgent.toolCalls')}
          facts={toolCalls.length}
          open={areCallsOpen}
          onOpenChange={onCallsOpenChange}
        >
          <Calls toolCalls={toolCalls} isRunning={isRunning} />
        </Step>
      )}
      {text && !hasResult && <Words text={text} isGrowing={isRunning} />}
      {text && state === 'failed' && <StepError>{failureText(text, t)}</StepError>}
      {text && hasResult && state !== 'failed' && (
        <Step
          mark={<Zap aria-hidden />}
          name={t('subAgent.result')}
          facts={
            text.length > 500
              ? t('subAgent.kChars', { count: Math.round(text.length / 1000) })
              : t('subAgent.nChars', { count: text.length })
          }
          open={isResultOpen}
          onOpenChange={onResultOpenChange}
        >
          <Words text={text} isGrowing={false} />
        </Step>
      )}
      {isRunning && (
        <p className="sub-agent-status">
          <Spinner className="size-3" />
          {t('subAgent.exploring', { name })}
        </p>
      )}
    </>
  )
}

function Calls({ toolCalls, isRunning }: Pick<SubAgentRunView, 'toolCalls'> & { isRunning: boolean }) {
  const box = useFollowEnd<HTMLDivElement>(toolCalls, isRunning)
  return (
    <div ref={box} className="sub-agent-calls">
      <div className="ui-steps">
        {toolCalls.map((call) =>
          createElement(toolCards.get(call.name) ?? ToolCallCard, {
            ...call,
            key: call.toolUseId,
            isLive: isRunning,
          }),
        )}
      </div>
    </div>
  )
}

function Words({ text, isGrowing }: { text: string; isGrowing: boolean }) {
  const box = useFollowEnd<HTMLDivElement>(text, isGrowing)
  return (
    <div ref={box} className="sub-agent-words">
      <MarkdownContent text={text} skipHighlight={isGrowing} />
    </div>
  )
}
