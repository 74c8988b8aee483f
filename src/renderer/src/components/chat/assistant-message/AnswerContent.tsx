/*
 * Turns the content blocks of one answer into text, steps, failures and notes about a cut. The
 * blocks are first cut to a limit of characters and then arranged into parts, so whatever lies
 * beyond the limit reaches no later stage until the reader asks for more. Long answers are drawn
 * from the end: parts and steps that are not drawn yet are replaced by an empty box of their
 * estimated height. While an answer streams, its texts and calls are memoised, so that a new piece
 * redraws only what it changes.
 */
import { Scissors, TriangleAlert } from 'lucide-react'
import { memo, startTransition, useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { ContentBlock } from '../../../base/api/messages.ts'
import { countToFill, heightOfText, sum, useUndrawn } from '../../../hooks/use-undrawn.ts'
import { formatNumber } from '../../../locales/combine.ts'
import { MarkdownContent } from '../../markdown/MarkdownContent.tsx'
import { MarkdownParts } from '../../markdown/markdown-parts.ts'
import { StreamingMarkdownContent } from '../../markdown/StreamingMarkdownContent.tsx'
import { Button } from '../../ui/Button.tsx'
import { ToneBox } from '../../ui/ToneBox.tsx'
import { ThinkingBlock } from '../thinking/ThinkingBlock.tsx'
import { ToolCalls, type ToolCallsProps } from '../tool-call/ToolCalls.tsx'
import { areToolResultsEqual, type ToolResults } from '../transcript/renderable-messages.ts'
import { AnswerFileLink, ChatFileLink } from './AnswerFileLink.tsx'
import {
  type AnswerPart,
  type ArrangeOptions,
  arrangeAnswer,
  type CutOffPart,
  type StepsPart,
  type TextPart,
} from './answer-parts.ts'
import { createTextCutter } from './text-cutter.ts'
import { useReadAloud } from './use-read-aloud.ts'
import { Waiting, WaitingLine } from './WaitingLine.tsx'

/**
 * These two objects live outside the component so that `MarkdownParts` gets the same value on each
 * render. An object made while rendering would be a new value each time.
 */
const PARTS = { FileLink: AnswerFileLink }
const PARTS_IN_CHAT = { FileLink: ChatFileLink }

/** Some 30,000 words. A longer text is a model that doesn't stop, and would fill the page's memory. */
const LONGEST_SHOWN = 200_000

export interface AnswerContentProps extends ArrangeOptions {
  content: ContentBlock[]
  toolResults: ToolResults | undefined
  /** The answer went to the people of a bot's chat. */
  isForChat: boolean
}

export function AnswerContent({
  content,
  isStreaming,
  areToolsShown,
  toolResults,
  isForChat,
}: AnswerContentProps) {
  const { t } = useTranslation('chat')
  const [limit, setLimit] = useState(LONGEST_SHOWN)
  // React calls `createTextCutter` once, as the initial state, and keeps the function that it
  // returns. Each mounted answer thus has a cutter of its own, which stays the same from one
  // render to the next.
  const [cutTexts] = useState(createTextCutter)
  const { blocks, hiddenLength } = cutTexts(content, limit)
  // Works on the cut blocks, not on `content`, so the estimates and the reading aloud below leave
  // out the hidden text too.
  const parts = arrangeAnswer(blocks, { isStreaming, areToolsShown, toolResults })
  const last = parts.at(-1)
  // The heights are reversed because the count starts at the end of the answer, which is drawn
  // first. With 30 parts of which the last 12 fill the space, the callback gives 18.
  const undrawn = useUndrawn(() => parts.length - countToFill(parts.map(estimateHeight).reverse()), {
    step: 8,
  })
  // Gets all parts, including those that are still undrawn.
  useReadAloud(parts, isStreaming)
  return (
    <MarkdownParts value={isForChat ? PARTS_IN_CHAT : PARTS}>
      {undrawn > 0 && (
        <div aria-hidden style={{ height: sum(parts.slice(0, undrawn).map(estimateHeight)) }} />
      )}
      {parts.slice(undrawn).map((part) => {
        switch (part.kind) {
          case 'text':
            return <Text key={part.key} text={part.text} isOpen={part.isOpen} isLast={part === last} />
          case 'steps':
            return (
              <Steps
                key={part.key}
                steps={part.steps}
                isStreaming={isStreaming}
                isLast={part === last}
                toolResults={toolResults}
              />
            )
          case 'failure':
            return <Failure key={part.key} text={part.text} />
          case 'cut_off':
            return <CutOffLine key={part.key} reason={part.reason} why={part.why} />
          default:
            // A new kind of part without a case above fails the type check here.
            return part satisfies never
        }
      })}
      {hiddenLength > 0 && (
        <Button className="self-start" onClick={() => startTransition(() => setLimit(limit + LONGEST_SHOWN))}>
          {t('answer.showRest', { count: formatNumber(hiddenLength) })}
        </Button>
      )}
      {isStreaming && <WaitingLine otherwise={<GoingOn last={last} />} />}
    </MarkdownParts>
  )
}

/**
 * Ten steps count as 290. A part without text, such as the note about a cut, is measured as a text
 * of length 0.
 */
const estimateHeight = (part: AnswerPart) =>
  part.kind === 'steps'
    ? STEP_HEIGHT * part.steps.length
    : heightOfText('text' in part ? part.text.length : 0)

interface TextProps extends Pick<TextPart, 'text' | 'isOpen'> {
  /** Only the last part ends in the cursor: when steps follow a text, they show one of their own. */
  isLast: boolean
}

/** Memoised: of all texts in an answer, only one grows. */
const Text = memo(function Text({ text, isOpen, isLast }: TextProps) {
  // `|| undefined` removes the attribute, since React would write a `false` on a data attribute as
  // the text "false".
  return (
    <div className="answer-part" data-growing={(isOpen && isLast) || undefined}>
      <StreamingMarkdownContent text={text} isStreaming={isOpen} isAnswer />
    </div>
  )
})

function Failure({ text }: { text: string }) {
  const { t } = useTranslation('chat')
  return (
    <ToneBox
      tone="danger"
      mark={<TriangleAlert aria-hidden />}
      title={t('error.before')}
      className="answer-failure"
    >
      <MarkdownContent text={text} />
    </ToneBox>
  )
}

function CutOffLine({ reason, why }: Pick<CutOffPart, 'reason' | 'why'>) {
  const { t } = useTranslation('chat')
  return (
    <p
      className="answer-cut-off"
      data-tone={reason === 'stopped' || reason === 'team' ? undefined : 'warning'}
    >
      <span className="ui-mark ui-mark-beside">
        <Scissors aria-hidden />
      </span>
      {t(`answer.cutOff.${reason}`, { why })}
    </p>
  )
}

const STEPS_AT_ONCE = 20
/**
 * Used both for the box in `Steps` and for the estimate of a whole part, so the two agree on the
 * height of an undrawn step.
 */
const STEP_HEIGHT = 29

interface StepsProps extends Pick<StepsPart, 'steps'> {
  isStreaming: boolean
  isLast: boolean
  toolResults: ToolResults | undefined
}

/**
 * A step that has calls is drawn as these, and otherwise as its thoughts. Calls may grow only if
 * they belong to the last step of the last part while the answer streams; once a thought follows
 * them, `mayGrow` turns false.
 */
function Steps({ steps, isStreaming, isLast, toolResults }: StepsProps) {
  // With 50 steps the callback gives 30: the last 20 are drawn below a box of 870 pixels. With
  // fewer than 20 it is negative, hence the check for `undrawn > 0`.
  const undrawn = useUndrawn(() => steps.length - STEPS_AT_ONCE, { step: STEPS_AT_ONCE })
  return (
    <div className="ui-steps answer-part">
      {undrawn > 0 && <div aria-hidden style={{ height: STEP_HEIGHT * undrawn }} />}
      {steps
        .slice(undrawn)
        .map(({ key, thoughts, calls }) =>
          calls ? (
            <Calls
              key={key}
              blocks={calls}
              results={toolResults}
              isLive={isStreaming}
              mayGrow={isStreaming && isLast && calls === steps.at(-1)?.calls}
            />
          ) : (
            thoughts && <Thinking key={key} {...thoughts} isStreaming={thoughts.isOpen} />
          ),
        )}
    </div>
  )
}

/**
 * The default comparison is enough, because the fields of `thoughts` are spread into props and
 * compared one by one.
 */
const Thinking = memo(ThinkingBlock)

/** Memoised: a run may have hundreds of calls, and a new piece of text changes none of them. */
const Calls = memo(ToolCalls, isSameCalls)

/**
 * Blocks are compared by identity, so a changed block has to be a new object to be drawn again.
 * The lengths come first because `every` walks only the old blocks and would miss an added one. A
 * further prop of `ToolCalls` must be compared here too, or its changes won't show.
 */
function isSameCalls(before: ToolCallsProps, after: ToolCallsProps): boolean {
  return (
    before.isLive === after.isLive &&
    before.mayGrow === after.mayGrow &&
    before.blocks.length === after.blocks.length &&
    before.blocks.every((block, index) => block === after.blocks[index]) &&
    areToolResultsEqual(before.results, after.results)
  )
}

/** Shows that the answer goes on, unless a text or thought that grows shows it already. */
function GoingOn({ last }: { last: AnswerPart | undefined }) {
  const { t } = useTranslation('chat')
  if (!last) return <Waiting>{t('thinking.thinkingEllipsis')}</Waiting>
  if (last.kind !== 'steps' || last.steps.at(-1)?.thoughts?.isOpen) return null
  return <i aria-hidden className="ui-cursor" />
}
