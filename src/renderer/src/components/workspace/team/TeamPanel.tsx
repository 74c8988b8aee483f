/** The team at work: its members, what they say to each other, and a field for the user's messages. */
import { MessageCircle, Trash2, Users } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { endTeam } from '../../../lib/agent/teams/end-team.ts'
import { stopTeam } from '../../../lib/agent/teams/stop-team.ts'
import type { Team } from '../../../stores/team/teams.ts'
import { useTeamStore } from '../../../stores/team-store.ts'
import { Badge } from '../../ui/Badge.tsx'
import { IconButton } from '../../ui/Button.tsx'
import { EmptyState } from '../../ui/EmptyState.tsx'
import { PanelCaption } from '../../ui/PanelHeader.tsx'
import { SectionHeader } from '../SectionHeader.tsx'
import { useOtherConversation } from '../session-state.ts'
import { MemberDetailRow } from './MemberDetailRow.tsx'
import { MessageInput } from './MessageInput.tsx'
import { MessagesTimeline } from './MessagesTimeline.tsx'

/**
 * Shows the header for any active team, even one without members. The members and the messages
 * come as sections of their own, each only when it has something to show.
 */
export function TeamPanel() {
  const { t } = useTranslation('tavrin')
  const team = useTeamStore((state) => state.activeTeam)
  if (!team)
    return <EmptyState icon={<Users />} title={t('team.noTeam')} description={t('team.noTeamDesc')} />

  // `sessionId` goes to each message field, as it is part of the key under which a draft is kept.
  // It is also the React key of the field for "all", so a team of another session gets a new
  // field. A member's task is looked up in `tasks` by `currentTaskId`; without a match the details
  // show no task.
  const { sessionId, members, tasks, messages } = team
  // One working member is enough. This brings up the message section before the first message is
  // written, so the user can speak first, and it tells the field that a message to "all" still has
  // a reader in the team.
  const isAtWork = members.some(({ status }) => status === 'working')
  return (
    <>
      <TeamHeader team={team} />
      {members.length > 0 && (
        <section className="workspace-section">
          <SectionHeader icon={<Users />} label={t('team.members')} count={members.length} />
          <div className="ui-steps workspace-steps">
            {members.map((member) => (
              <MemberDetailRow
                key={member.id}
                sessionId={sessionId}
                member={member}
                task={tasks.find(({ id }) => id === member.currentTaskId)}
              />
            ))}
          </div>
        </section>
      )}
      {(messages.length > 0 || isAtWork) && (
        <section className="workspace-section">
          <SectionHeader icon={<MessageCircle />} label={t('team.messages')} count={messages.length} />
          {messages.length > 0 && <MessagesTimeline messages={messages} />}
          <MessageInput key={sessionId} sessionId={sessionId} target="all" isHeard={isAtWork} />
        </section>
      )}
    </>
  )
}

function TeamHeader({ team: { sessionId, name, description, members } }: { team: Team }) {
  const { t } = useTranslation('tavrin')
  // At 0 the live badge goes away, while the badge with the number of members stays.
  const working = members.filter(({ status }) => status === 'working').length
  // The header names the conversation only when the team belongs to another one than the one on
  // screen.
  const conversation = useOtherConversation(sessionId)
  // The button does two things in order: it stops the team's work, then ends the team.
  const stop = () => {
    // Stopping needs a session id, so a team without one skips this step. `endTeam` is called in
    // either case and is then given undefined.
    if (sessionId) stopTeam(sessionId)
    endTeam(sessionId)
  }
  return (
    <section className="workspace-section">
      <PanelCaption icon={<Users />} title={name}>
        <Badge>{members.length}</Badge>
        {working > 0 && (
          <Badge tone="info" live>
            {t('team.workingCount', { count: working })}
          </Badge>
        )}
        <IconButton label={t('team.stopAll')} size="sm" icon={<Trash2 />} onClick={stop} />
      </PanelCaption>
      <p className="truncate text-ink-faint" title={description}>
        {description}
      </p>
      {conversation && <p className="truncate text-ink-faint">{conversation}</p>}
    </section>
  )
}
