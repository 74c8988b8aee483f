/** What other stores hold for a session and show beside it: model, tasks, tool calls and team. */
import { useAgentStore } from '../agent-store.ts'
import { usePlanStore } from '../plan-store.ts'
import { findUsable } from '../provider/choices.ts'
import { useProviderStore } from '../provider-store.ts'
import { useTaskStore } from '../task-store.ts'
import { useTeamStore } from '../team-store.ts'
import type { SessionChoice } from './state.ts'

/** The model that the session was last used with becomes the active one, unless its provider is off or gone. */
export function adoptModel({ providerId, modelId }: SessionChoice): void {
  if (!providerId || !modelId) return
  const store = useProviderStore.getState()
  if (findUsable(store, providerId)) store.chooseModel(providerId, modelId)
}

/** Keeps other data in step with the sessions: what to do when one is shown, deleted or restored. */
export interface SessionFollower {
  /** Another session is on screen, or none. */
  show?(sessionId: string | null): void
  /** The session was deleted or cleared. */
  drop?(sessionId: string): void
  /** The session is about to be deleted and may be restored: answers the function that then restores this data. */
  keep?(sessionId: string): Promise<() => void>
}

/** Every store that holds something per session adds a line here. */
const followers: SessionFollower[] = [
  {
    show: (sessionId) => useAgentStore.getState().switchToolCallSession(sessionId),
    drop: (sessionId) => {
      useAgentStore.getState().setSessionStatus(sessionId, null)
      useAgentStore.getState().clearSessionData(sessionId)
    },
    async keep(sessionId) {
      const { keepSubAgents, keepSessionProcesses } = useAgentStore.getState()
      const ways = [keepSubAgents(sessionId), keepSessionProcesses(sessionId)]
      return () => {
        for (const bringBack of ways) bringBack()
      }
    },
  },
  {
    show: (sessionId) => useTeamStore.getState().switchTeamSession(sessionId),
    drop: (sessionId) => useTeamStore.getState().clearSessionTeam(sessionId),
    keep: async (sessionId) => useTeamStore.getState().keepSessionTeams(sessionId),
  },
  {
    drop: (sessionId) => {
      for (const { id } of plansOf(sessionId)) usePlanStore.getState().deletePlan(id)
    },
    async keep(sessionId) {
      const plans = plansOf(sessionId)
      return () => plans.forEach(usePlanStore.getState().restorePlan)
    },
  },
  {
    show: (sessionId) => {
      const { loadTasksForSession, clearTasks } = useTaskStore.getState()
      if (sessionId) void loadTasksForSession(sessionId)
      else clearTasks()
    },
    drop: (sessionId) => useTaskStore.getState().deleteSessionTasks(sessionId),
    async keep(sessionId) {
      const tasks = await useTaskStore.getState().readSessionTasks(sessionId)
      return () => tasks.forEach(useTaskStore.getState().addTask)
    },
  },
]

const plansOf = (sessionId: string) =>
  Object.values(usePlanStore.getState().plans).filter((plan) => plan.sessionId === sessionId)

/**
 * Adds a follower that the stores must not know, such as the runs. A start step calls this, and returns the answer as its
 * own undoing.
 */
export function followSessions(follower: SessionFollower): () => void {
  followers.push(follower)
  return () => void followers.splice(followers.indexOf(follower), 1)
}

export function showSideData(sessionId: string | null): void {
  for (const follower of followers) follower.show?.(sessionId)
}

/** Answers the function that brings the session's side data back, once the session itself is there again. */
export async function keepSideData(sessionId: string): Promise<() => void> {
  const ways = await Promise.all(followers.map((follower) => follower.keep?.(sessionId)))
  // In the order of the followers, since tasks belong to plans.
  return () => {
    for (const bringBack of ways) bringBack?.()
  }
}

export function dropSideData(sessionId: string): void {
  for (const follower of followers) follower.drop?.(sessionId)
}
