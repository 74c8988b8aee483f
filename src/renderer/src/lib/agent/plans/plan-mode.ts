/**
 * Plan mode: the agent looks around and writes a plan, and changes nothing until the user has it carried out. Only the
 * user ends the mode, since what is said about a finished plan is no word to begin. A run that plans does so to its
 * end, and whoever works on its behalf may do no more than it.
 */
import type { CallFailure } from '../../../base/api/messages.ts'
import { isPlanned } from '../../../stores/chat/state.ts'
import { useChatStore } from '../../../stores/chat-store.ts'
import { useUIStore } from '../../../stores/ui-store.ts'
import type { RunStep } from '../run-steps.ts'
import { answersChat } from '../side.ts'
import { getTeam } from '../teams/tasks.ts'
import { toolRegistry } from '../tool-registry.ts'

/**
 * These tools change no file, but they do change a team's board. Teammates that were called before the planning may write,
 * and would take up what stands there.
 */
const BOARD_CHANGES = new Set(['TaskCreate', 'TaskUpdate'])

/** Runs that only plan, by their signals. */
const planning = new WeakSet<AbortSignal>()

export const isPlanning = ({ signal }: { signal: AbortSignal }) => planning.has(signal)

/** From now on the run makes no call that could change something. */
export const beginPlanning = ({ signal }: { signal: AbortSignal }) => void planning.add(signal)

export const isPlanModeOn = (sessionId: string) => isPlanned(useChatStore.getState(), sessionId)

export function turnPlanModeOn(sessionId: string): void {
  const { activeSessionId, setPlanMode } = useChatStore.getState()
  if (activeSessionId === sessionId) useUIStore.getState().enterPlanMode()
  else setPlanMode(sessionId, true)
}

export const planFirst: RunStep = {
  selectTools(tools, run) {
    // Somebody in a bot's chat could neither see the plan nor approve it.
    if (!isPlanModeOn(run.session.id) || answersChat(run)) return tools
    beginPlanning(run)
    return tools.filter(({ name }) => !refuseWhilePlanning(name, run.session.id))
  },
  refuseCall: (name, run) => (isPlanning(run) ? refuseWhilePlanning(name, run.session.id) : undefined),
}

function refuseWhilePlanning(name: string, sessionId: string): CallFailure | undefined {
  const isAllowed =
    toolRegistry.get(name)?.isReadOnly && !(BOARD_CHANGES.has(name) && getTeam(sessionId) !== null)
  if (isAllowed) return undefined
  const error = `${name} is not available in Plan Mode. Look around with Read, Glob and Grep. When the plan stands, save it with SavePlan, call ExitPlanMode, then stop and wait for the user's review.`
  return { reason: 'isPlanning', error }
}
