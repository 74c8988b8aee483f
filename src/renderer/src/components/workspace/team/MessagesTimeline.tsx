import { ArrowRight } from 'lucide-react'
import { memo, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { useFollowEnd } from '../../../hooks/use-follow-end.ts'
import type { TeamMessage } from '../../../stores/team/teams.ts'
import { Badge } from '../../ui/Badge.tsx'

export const MessagesTimeline = memo(function MessagesTimeline({ messages }: { messages: TeamMessage[] }) {
  const list = useFollowEnd<HTMLUListElement>(messages.length, true)
  return (
    <ul ref={list} className="workspace-messages">
      {messages.map((message) => (
        <MessageRow key={message.id} message={message} />
      ))}
    </ul>
  )
})

const SHORT_LENGTH = 120

const MessageRow = memo(function MessageRow({ message }: { message: TeamMessage }) {
  const { t } = useTranslation(['tavrin', 'common'])
  const [isExpanded, setExpanded] = useState(false)
  const { from, to, type, content, summary, timestamp } = message
  const isLong = content.length > SHORT_LENGTH
  return (
    <li>
      <p className="workspace-facts">
        <b>{from}</b>
        <ArrowRight aria-hidden />
        <span>{to}</span>
        {type !== 'message' && <Badge>{type}</Badge>}
        <span className="ml-auto">{t(...timeAgo(timestamp))}</span>
      </p>
      {summary && !isExpanded ? (
        <p className="truncate">{summary}</p>
      ) : (
        <p className="whitespace-pre-wrap">
          {isLong && !isExpanded ? `${content.slice(0, SHORT_LENGTH)}…` : content}
        </p>
      )}
      {isLong && (
        <button
          type="button"
          className="text-xs text-accent-ink"
          aria-expanded={isExpanded}
          onClick={() => setExpanded(!isExpanded)}
        >
          {t(isExpanded ? 'team.showLess' : 'team.showMore')}
        </button>
      )}
    </li>
  )
})

const MINUTE = 60_000
const HOUR = 60 * MINUTE

function timeAgo(time: number) {
  const elapsed = Date.now() - time
  if (elapsed < MINUTE) return ['common:time.sAgo', { count: Math.round(elapsed / 1000) }] as const
  if (elapsed < HOUR) return ['common:time.mAgo', { count: Math.round(elapsed / MINUTE) }] as const
  return ['common:time.hAgo', { count: Math.round(elapsed / HOUR) }] as const
}
