import { TeamEventCard } from '../team/TeamEventCard.tsx'
import type { ToolCardProps } from '../tool-call/call-view.ts'
import { SubAgentCard } from './SubAgentCard.tsx'

/** One tool hands on work in two ways: to a sub-agent within the call, or to a teammate who goes on by itself. */
export function DelegationCard(props: ToolCardProps) {
  return props.input.run_in_background ? <TeamEventCard {...props} /> : <SubAgentCard {...props} />
}
