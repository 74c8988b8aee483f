/** The agent teams: one at work per session, and those that have finished. */
import { create } from 'zustand'
import type { Team, TeamEvent } from '../lib/agent/teams.ts'

export interface TeamState {
  /** The team on screen: that of the active session, else the one that started last. */
  activeTeam: Team | null
  /** Teams at work in other sessions. */
  backgroundTeams: Team[]
  /** Finished teams, oldest first. */
  teamHistory: Team[]
}

export interface TeamActions {
  /** The active session has changed. */
  switchTeamSession(sessionId: string | null): void
  /** The team at work for a session, on screen or not. */
  getSessionTeam(sessionId: string | undefined): Team | null
  handleTeamEvent(event: TeamEvent): void
  /** The session was deleted or cleared. */
  clearSessionTeam(sessionId: string): void
}

export const useTeamStore = create<TeamState & TeamActions>()(() => ({
  activeTeam: null,
  backgroundTeams: [],
  teamHistory: [],

  switchTeamSession: () => undefined,
  getSessionTeam: () => null,
  handleTeamEvent: () => undefined,
  clearSessionTeam: () => undefined,
}))
