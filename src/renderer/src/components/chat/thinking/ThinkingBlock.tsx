/*
 * Shows the model's thoughts in a step whose label tells their state: the seconds so far, the
 * total time, or a plain title when the times are not known. One flag, isThinking, drives the
 * mark, the clock, the opening of the step and the streaming of the text, so they change together.
 */
import { useTranslation } from 'react-i18next'
import { useFollowEnd } from '../../../hooks/use-follow-end.ts'
import { useNow } from '../../../hooks/use-now.ts'
import { StreamingMarkdownContent } from '../../markdown/StreamingMarkdownContent.tsx'
import { StatusDot } from '../../ui/StatusDot.tsx'
import { Step } from '../../ui/Step.tsx'
import { useOpenWhile } from '../use-open-while.ts'
import './thinking.css'

export interface ThinkingBlockProps {
  /** Without the tags that some models put around it. */
  thinking: string
  /** The text may still grow. */
  isStreaming?: boolean
  /**
   * Both times are in milliseconds.
   */
  startedAt?: number | undefined
  completedAt?: number | undefined
}

/** What the model thought: open while it thinks, then one quiet line. */
export function ThinkingBlock({ thinking, isStreaming = false, startedAt, completedAt }: ThinkingBlockProps) {
  const { t } = useTranslation('chat')
  // A completedAt ends the thinking even if the message itself still streams, and an empty text
  // does not count as thinking yet.
  const isThinking = isStreaming && thinking !== '' && !completedAt
  const [isOpen, setOpen] = useOpenWhile(isThinking)
  const now = useNow(isThinking && startedAt !== undefined)
  // Stays 0 without a start time. It rounds, so after 499 ms it is still 0 and the label shows the
  // ellipsis text; from 500 ms it shows 1 second.
  const liveSeconds = startedAt ? Math.max(0, toSeconds(now - startedAt)) : 0
  const label = () => {
    // Two known times win over the other labels: 1000 to 3600 is 2.6 seconds and reads as 3.
    if (startedAt && completedAt) {
      return t('thinking.thoughtFor', { seconds: toSeconds(completedAt - startedAt) })
    }
    if (!isThinking) return t('thinking.thoughts')
    return liveSeconds ? t('thinking.thinkingFor', { seconds: liveSeconds }) : t('thinking.thinkingEllipsis')
  }
  return (
    <Step
      mark={<StatusDot status={isThinking ? 'thinking' : 'thought'} />}
      name={label()}
      open={isOpen}
      onOpenChange={setOpen}
    >
      <Thoughts text={thinking} isThinking={isThinking} />
    </Step>
  )
}

function Thoughts({ text, isThinking }: { text: string; isThinking: boolean }) {
  // The text is what the box follows, and only while the model thinks.
  const box = useFollowEnd<HTMLDivElement>(text, isThinking)
  return (
    <div ref={box} className="thoughts" data-growing={isThinking || undefined}>
      <StreamingMarkdownContent text={text} isStreaming={isThinking} />
    </div>
  )
}

const toSeconds = (ms: number) => Math.round(ms / 1000)
