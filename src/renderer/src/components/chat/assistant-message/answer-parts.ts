/** An answer as it is drawn: texts, and between them the steps that the agent took, one line each. */
import type { ContentBlock, CutOffBlock, ThinkingBlock, ToolUseBlock } from '../../../base/api/messages.ts'
import { parseThinkTags } from '../../../base/api/think-tags.ts'
import { answerFailure } from '../../../locales/answer-failure.ts'
import { normalizeStructuredBlocks } from '../../markdown/normalize-blocks.ts'
import { groupToolCalls } from '../tool-call/group-calls.ts'
import type { ToolResults } from '../transcript/renderable-messages.ts'

export interface TextPart {
  kind: 'text'
  key: string
  text: string
  /** The text may still grow. */
  isOpen: boolean
}

export type Thoughts = Pick<ThinkingBlock, 'thinking' | 'startedAt' | 'completedAt'> & { isOpen: boolean }

export interface StepsPart {
  kind: 'steps'
  key: string
  steps: { key: string; thoughts?: Thoughts; calls?: ToolUseBlock[] }[]
}

export interface FailurePart {
  kind: 'failure'
  key: string
  text: string
}

export interface CutOffPart {
  kind: 'cut_off'
  key: string
  /**
   * Why the answer was cut off. "thoughts": it reached its length limit before its first word, since thoughts count as well.
   * An answer that was cut off by a new "message" has no such part, since that message stands right below.
   */
  reason: Exclude<CutOffBlock['reason'], 'message'> | 'thoughts'
  /** What the service says about its filter, if a filter cut the answer off. */
  why: string
}

export type AnswerPart = TextPart | StepsPart | FailurePart | CutOffPart

export interface ArrangeOptions {
  isStreaming: boolean
  areToolsShown: boolean
  toolResults: ToolResults | undefined
}

export function arrangeAnswer(
  content: ContentBlock[],
  { isStreaming, areToolsShown, toolResults }: ArrangeOptions,
): AnswerPart[] {
  const items = groupToolCalls(normalizeStructuredBlocks(content))
  const lastText = isStreaming
    ? items.findLastIndex((item) => !Array.isArray(item) && item.type === 'text')
    : -1
  const parts: AnswerPart[] = []
  const addStep = (step: StepsPart['steps'][number]) => {
    const last = parts.at(-1)
    if (last?.kind === 'steps') last.steps.push(step)
    else parts.push({ kind: 'steps', key: step.key, steps: [step] })
  }
  /** Whether the line of the calls before already says that they were stopped. The line of several calls does not. */
  const saysStopped = (calls: (typeof items)[number] | undefined) => {
    const [call, ...others] = areToolsShown && Array.isArray(calls) ? calls : []
    const result = call && !others.length && toolResults?.get(call.id)
    return result && result.failure?.reason === 'stopped'
  }
  for (const [index, item] of items.entries()) {
    const key = String(index)
    if (Array.isArray(item)) {
      // The key is the call's id: a part may still come in before it, and a card that is open must stay so.
      if (areToolsShown) addStep({ key: item[0]?.id ?? key, calls: item })
    } else if (item.type === 'thinking') {
      addStep({ key, thoughts: { ...item, isOpen: isStreaming && !item.completedAt } })
    } else if (item.type === 'failure') {
      parts.push({ kind: 'failure', key, text: answerFailure(item) })
    } else if (item.type === 'cut_off') {
      if (item.reason === 'message' || (item.reason === 'stopped' && saysStopped(items[index - 1]))) continue
      const hasWords = item.reason !== 'length' || parts.at(-1)?.kind === 'text'
      const why = item.explanation ? `: ${item.explanation.replace(/\.$/, '')}` : ''
      parts.push({ kind: 'cut_off', key, reason: hasWords ? item.reason : 'thoughts', why })
    } else if (item.type === 'text') {
      const segments = parseThinkTags(item.text)
      for (const [position, { type, content: text, closed }] of segments.entries()) {
        const isOpen = index === lastText && position === segments.length - 1
        const segmentKey = `${key}-${position}`
        if (type === 'text') parts.push({ kind: 'text', key: segmentKey, text, isOpen })
        else addStep({ key: segmentKey, thoughts: { thinking: text, isOpen: isOpen && !closed } })
      }
    }
  }
  return parts
}
