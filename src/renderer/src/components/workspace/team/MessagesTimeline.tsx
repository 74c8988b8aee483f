/*
 * Lists the team's messages in the order given, with sender, receiver and age. The list keeps the
 * clock and hands each row its age in words, not the time itself. As rows are memoised, a tick
 * renders again just those whose words or message changed: one from two hours ago stays as it is
 * from second to second.
 */
import { ArrowRight } from 'lucide-react'
import { memo, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { shortenText } from '../../../base/cut-text.ts'
import { useFollowEnd } from '../../../hooks/use-follow-end.ts'
import { useNow } from '../../../hooks/use-now.ts'
import type { TeamMessage } from '../../../stores/team/teams.ts'
import { Badge } from '../../ui/Badge.tsx'

export const MessagesTimeline = memo(function MessagesTimeline({ messages }: { messages: TeamMessage[] }) {
  const { t } = useTranslation('common')
  const list = useFollowEnd<HTMLUListElement>(messages.length, true)
  // The clock is asked for only when there are messages whose age can change.
  const now = useNow(messages.length > 0)
  return (
    <ul ref={list} className="workspace-messages">
      {messages.map((message) => (
        <MessageRow key={message.id} message={message} age={t(...timeAgo(now - message.timestamp))} />
      ))}
    </ul>
  )
})

/**
 * Counted in UTF-16 units. Content of 121 gets the button for more, content of 120 does not.
 */
const SHORT_LENGTH = 120

interface MessageRowProps {
  message: TeamMessage
  /** How long ago the message was written, in words. */
  age: string
}

const MessageRow = memo(function MessageRow({ message, age }: MessageRowProps) {
  const { t } = useTranslation('tavrin', { keyPrefix: 'team' })
  // Kept per row, and rows are keyed by message id, so an opened message stays open when others
  // arrive.
  const [isExpanded, setExpanded] = useState(false)
  const { from, to, type, content, summary } = message
  const nameOf = (party: string) => (isKnown(party) ? t(`people.${party}`) : party)
  const isLong = content.length > SHORT_LENGTH
  return (
    <li>
      <p className="workspace-facts">
        <b>{nameOf(from)}</b>
        <ArrowRight aria-hidden />
        <span>{nameOf(to)}</span>
        {type !== 'message' && <Badge>{t(`messageType.${type}`)}</Badge>}
        <span className="ml-auto">{age}</span>
      </p>
      {summary && !isExpanded ? (
        <p className="truncate">{summary}</p>
      ) : (
        <p className="whitespace-pre-wrap">{isExpanded ? content : shortenText(content, SHORT_LENGTH)}</p>
      )}
      {isLong && (
        <button
          type="button"
          className="text-xs text-accent-ink"
          aria-expanded={isExpanded}
          onClick={() => setExpanded(!isExpanded)}
        >
          {t(isExpanded ? 'showLess' : 'showMore')}
        </button>
      )}
    </li>
  )
})

/**
 * The literal types let `isKnown` narrow a party to one of these, which makes `people.…` a valid
 * translation key.
 */
const PEOPLE = ['lead', 'all', 'user'] as const
/** Members have names of their own, which stay as they are. */
const isKnown = (party: string): party is (typeof PEOPLE)[number] =>
  (PEOPLE as readonly string[]).includes(party)

const MINUTE = 60_000
const HOUR = 60 * MINUTE

/**
 * Returns a key and its options as a pair, ready to be spread into `t`; `as const` keeps the key
 * literal and the pair a tuple.
 */
function timeAgo(elapsed: number) {
  // A timestamp ahead of the clock would give a negative age, so it counts as 0 seconds.
  if (elapsed < MINUTE) return ['time.sAgo', { count: Math.max(0, Math.round(elapsed / 1000)) }] as const
  // Rounds to the nearest minute: 90 seconds read as 2 minutes, and 59 minutes 50 seconds as 60.
  if (elapsed < HOUR) return ['time.mAgo', { count: Math.round(elapsed / MINUTE) }] as const
  // Hours are the largest unit, so two days read as 48 hours.
  return ['time.hAgo', { count: Math.round(elapsed / HOUR) }] as const
}
