/** The agent teams: at most one at work for each session, and those that have finished. */
import { create } from 'zustand'
import { persist } from 'zustand/middleware'
import { createCalmStorage, fitIntoFile } from '../base/ipc/ipc-storage.ts'
import { applyTeamEvent } from './team/team-events.ts'
import type { Team, TeamEvent, TeamMember } from './team/teams.ts'

export interface TeamState extends KeptFields {
  teamSessionId: string | null
  /** The sessions whose teams were at work when the last page ended. */
  interruptedSessions: string[]
}

interface KeptFields {
  /** The team on screen: that of the active session, else the one that started last. */
  activeTeam: Team | null
  /** The other teams at work, oldest first. */
  backgroundTeams: Team[]
  /** Finished teams, oldest first. */
  teamHistory: Team[]
}

export interface TeamActions {
  /** Shows the team of the session that is on screen now. */
  switchTeamSession(sessionId: string | null): void
  /** The team at work for a session, on screen or not. */
  getSessionTeam(sessionId: string | undefined): Team | null
  handleTeamEvent(event: TeamEvent): void
  /** The session was deleted or cleared. */
  clearSessionTeam(sessionId: string): void
  /**
   * To be called before `clearSessionTeam`: answers the function that brings the session's teams back, with their boards.
   * Nobody works in them any more.
   */
  keepSessionTeams(sessionId: string): () => void
}

export const useTeamStore = create<TeamState & TeamActions>()(
  persist(
    (set, get) => ({
      teamSessionId: null,
      interruptedSessions: [],
      activeTeam: null,
      backgroundTeams: [],
      teamHistory: [],

      switchTeamSession: (teamSessionId) =>
        set((state) => {
          const teams = arrange(teamsOf(state), teamSessionId)
          return { teamSessionId, ...(teams.activeTeam === state.activeTeam ? {} : teams) }
        }),

      getSessionTeam: (sessionId) => teamsOf(get()).find((team) => team.sessionId === sessionId) ?? null,

      handleTeamEvent(event) {
        const { teamSessionId, teamHistory, getSessionTeam } = get()
        const team = getSessionTeam(event.sessionId)
        const others = teamsOf(get()).filter((other) => other !== team)
        if (event.type === 'team_start') {
          // An earlier team of the session gives way. What it has done and used stays known.
          const ended = team ? [...teamHistory, team] : teamHistory
          set({ ...arrange([...others, startTeam(event)], teamSessionId), teamHistory: ended })
        } else if (team && event.type === 'team_end') {
          set({ ...arrange(others, teamSessionId), teamHistory: [...teamHistory, team] })
        } else if (team && event.type !== 'team_end') {
          const next = applyTeamEvent(team, event)
          if (next !== team) set((state) => replaceTeam(state, team, next))
        }
      },

      clearSessionTeam(sessionId) {
        const isOther = (team: Team) => team.sessionId !== sessionId
        set((state) => ({
          ...arrange(teamsOf(state).filter(isOther), state.teamSessionId),
          teamHistory: state.teamHistory.filter(isOther),
        }))
      },

      keepSessionTeams(sessionId) {
        const team = get().getSessionTeam(sessionId)
        const atWork = team ? [withRestingMembers(team, Date.now())] : []
        const finished = get().teamHistory.filter((other) => other.sessionId === sessionId)
        return () =>
          set((state) => ({
            ...arrange([...teamsOf(state), ...atWork], state.teamSessionId),
            teamHistory: [...state.teamHistory, ...finished].toSorted(byAge),
          }))
      },
    }),
    {
      name: 'Zenthari-team',
      skipHydration: true,
      storage: createCalmStorage<KeptFields>(({ teamHistory, ...atWork }) => {
        // Older teams are stored without their tool calls, which are shown nowhere any more. Their token usage still counts.
        const latest = fitIntoFile(teamHistory)
        const older = teamHistory.slice(0, teamHistory.length - latest.length).map(withoutToolCalls)
        return { ...atWork, teamHistory: [...older, ...latest] }
      }),
      partialize: ({ activeTeam, backgroundTeams, teamHistory }) => ({
        activeTeam,
        backgroundTeams,
        teamHistory,
      }),
      // Teammates end with the page that they work in.
      merge: (kept, state) => {
        const before = { ...state, ...(kept as Partial<KeptFields>) }
        const { activeTeam, backgroundTeams, teamHistory } = before
        return {
          ...state,
          interruptedSessions: listTeamsAtWork(before).flatMap(({ sessionId }) => sessionId ?? []),
          activeTeam: activeTeam && withRestingMembers(activeTeam),
          backgroundTeams: backgroundTeams.map((team) => withRestingMembers(team)),
          teamHistory,
        }
      },
      // Shows the active session's team, since that session is often known before the file is read.
      onRehydrateStorage: () => (state) => state?.switchTeamSession(state.teamSessionId),
    },
  ),
)

/** All teams with a member that has not stopped, on screen or not. The agent that leads a team may rest meanwhile. */
export const listTeamsAtWork = (state: TeamState): Team[] =>
  teamsOf(state).filter(({ members }) => members.some(({ status }) => status !== 'stopped'))

export const hasTeamAtWork = (state: TeamState, sessionId: string | null): boolean =>
  listTeamsAtWork(state).some((team) => team.sessionId === sessionId)

function arrange(teams: Team[], shownSessionId: string | null) {
  const activeTeam = teams.find(({ sessionId }) => sessionId === shownSessionId) ?? teams.at(-1) ?? null
  return { activeTeam, backgroundTeams: teams.filter((team) => team !== activeTeam) }
}

/** All teams that have not ended, even when all their members have stopped, in the order in which they started. */
function teamsOf({ activeTeam, backgroundTeams }: TeamState): Team[] {
  const teams = activeTeam ? [...backgroundTeams, activeTeam] : backgroundTeams
  return teams.toSorted(byAge)
}

const byAge = (one: Team, other: Team) => one.createdAt - other.createdAt

function replaceTeam({ activeTeam, backgroundTeams }: TeamState, team: Team, next: Team): Partial<TeamState> {
  if (team === activeTeam) return { activeTeam: next }
  return { backgroundTeams: backgroundTeams.map((other) => (other === team ? next : other)) }
}

function startTeam({ sessionId, teamName, description }: TeamEvent & { type: 'team_start' }): Team {
  return {
    name: teamName,
    description,
    sessionId,
    members: [],
    tasks: [],
    messages: [],
    createdAt: Date.now(),
  }
}

/** `now` is given when the members stop now. Without it they have ended with an earlier page, and nobody knows when. */
function withRestingMembers(team: Team, now?: number): Team {
  const rest = (member: TeamMember): TeamMember => {
    if (member.status === 'stopped') return member
    // The last time at which the member is known to have worked.
    const call = member.toolCalls.at(-1)
    const completedAt = now ?? call?.completedAt ?? call?.startedAt ?? member.startedAt
    return { ...member, status: 'stopped', completedAt }
  }
  return { ...team, members: team.members.map(rest) }
}

function withoutToolCalls(team: Team): Team {
  return { ...team, members: team.members.map((member) => ({ ...member, toolCalls: [] })) }
}
