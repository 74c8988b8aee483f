/** The teammates that work or wait for their turn right now. Nothing of this outlives the page. */
import type { ToolContext } from '../../tools/tool-types.ts'
import { ConcurrencyLimiter } from '../concurrency-limiter.ts'

export interface TeamContext {
  sessionId: string | undefined
  /** Of the run that called up a teammate: the members work where it works, with its rights. */
  toolContext: ToolContext
  limiter: ConcurrencyLimiter
  /** By the id of the member. */
  teammates: Map<string, AbortController>
}

const MOST_AT_WORK = 2

/** By the session whose agent leads the team. */
const teamContexts = new Map<string | undefined, TeamContext>()

/** Made when the lead calls up its first teammate. A teammate that calls up another one adds it to the same team. */
export function getTeamContext(toolContext: ToolContext): TeamContext {
  const { sessionId } = toolContext
  const team = teamContexts.get(sessionId) ?? {
    sessionId,
    toolContext,
    limiter: new ConcurrencyLimiter(MOST_AT_WORK),
    teammates: new Map(),
  }
  if (!toolContext.teammate) team.toolContext = toolContext
  teamContexts.set(sessionId, team)
  return team
}

/** False once all its teammates were stopped: nobody is to go on with its tasks then. */
export const isAtWork = (team: TeamContext) => teamContexts.get(team.sessionId) === team

export const hasTeammatesAtWork = (sessionId: string | undefined) =>
  (teamContexts.get(sessionId)?.teammates.size ?? 0) > 0

/** Answers whether the member was at work or waited for its turn. */
export function abortTeammate(memberId: string): boolean {
  const stop = teamContexts
    .values()
    .map(({ teammates }) => teammates.get(memberId))
    .find((found) => found)
  stop?.abort()
  return stop !== undefined
}

export function abortAllTeammates(sessionId: string | undefined): void {
  const team = teamContexts.get(sessionId)
  // The team is removed first, so that teammates who end do not call up the next ones.
  teamContexts.delete(sessionId)
  for (const stop of team?.teammates.values() ?? []) stop.abort()
}
