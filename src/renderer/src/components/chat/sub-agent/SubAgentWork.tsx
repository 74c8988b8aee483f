/*
 * Draws what a sub-agent has done and written, below the head of its card. The run view decides
 * which parts appear: the tool calls, the words so far or the result, the failure, and a status
 * line while it works. The open states belong to the parent and only pass through. The calls and
 * the words each sit in a box that can follow its own end while the run goes on.
 */
import { Wrench, Zap } from 'lucide-react'
import { createElement } from 'react'
import { useTranslation } from 'react-i18next'
import { useFollowEnd } from '../../../hooks/use-follow-end.ts'
import { MarkdownContent } from '../../markdown/MarkdownContent.tsx'
import { Spinner } from '../../ui/Spinner.tsx'
import { Step, StepError } from '../../ui/Step.tsx'
import type { ToolCards } from '../tool-call/call-view.ts'
import { failureText } from '../tool-call/failure-text.ts'
import { ToolCallCard } from '../tool-call/ToolCallCard.tsx'
import { useCommandStates } from '../tool-call/use-tool-calls.ts'
import type { SubAgentRunView } from './sub-agent-run.ts'

interface SubAgentWorkProps {
  name: string
  run: SubAgentRunView
  cards: ToolCards
  areCallsOpen: boolean
  onCallsOpenChange(open: boolean): void
  isResultOpen: boolean
  onResultOpenChange(open: boolean): void
}

/** The sub-agent's own steps and words. */
export function SubAgentWork({
  name,
  run,
  cards,
  areCallsOpen,
  onCallsOpenChange,
  isResultOpen,
  onResultOpenChange,
}: SubAgentWorkProps) {
  const { t } = useTranslation('chat')
  // The text has three roles. Without a result it shows openly as words so far, and with one it
  // goes into a step that can be closed. In a failed run it holds the error, so neither is drawn
  // and StepError speaks instead.
  const { state, toolCalls, text, hasResult, failure } = run
  const isRunning = state === 'running'
  // The size of a result switches to thousands above 500 characters: 500 reads as 500 characters,
  // 501 rounds to 1 thousand, and 1499 is still 1.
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
          <Calls toolCalls={toolCalls} isRunning={isRunning} cards={cards} />
        </Step>
      )}
      {text && !hasResult && <Words text={text} isGrowing={isRunning} />}
      {failure && state === 'failed' && <StepError>{failureText(failure)}</StepError>}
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

interface CallsProps extends Pick<SubAgentRunView, 'toolCalls'> {
  isRunning: boolean
  cards: ToolCards
}

/**
 * The same card map goes down to each call, so a call in here gets the card its tool has
 * elsewhere, with ToolCallCard for names that are not in the map. The key is the call's id, so a
 * card keeps its open state when more calls arrive.
 */
function Calls({ toolCalls, isRunning, cards }: CallsProps) {
  const box = useFollowEnd<HTMLDivElement>(toolCalls, isRunning)
  const calls = useCommandStates(toolCalls)
  return (
    <div ref={box} className="sub-agent-calls">
      <div className="ui-steps">
        {calls.map((call) =>
          createElement(cards.get(call.name) ?? ToolCallCard, {
            ...call,
            key: call.toolUseId,
            isLive: isRunning,
            cards,
          }),
        )}
      </div>
    </div>
  )
}

/**
 * Highlighting is skipped while the text grows, as the code blocks in it would change with each
 * piece. The last render, with isGrowing false, brings it in.
 */
function Words({ text, isGrowing }: { text: string; isGrowing: boolean }) {
  const box = useFollowEnd<HTMLDivElement>(text, isGrowing)
  return (
    <div ref={box} className="sub-agent-words">
      <MarkdownContent text={text} skipHighlight={isGrowing} />
    </div>
  )
}
