/** The sub-agents of all sessions: running, finished in this turn, and of earlier turns. */
import { cutText } from '../../base/cut-text.ts'
import type { SubAgentEvent } from './sub-agent-events.ts'
import { limitToolCall } from './tool-call-limits.ts'
import { layOver, put } from './tool-call-lists.ts'
import type { ToolCallState } from './tool-calls.ts'

export interface SubAgentState {
  name: string
  /** The id of the parent's tool call, under which the record is kept. */
  toolUseId: string
  sessionId: string | undefined
  isRunning: boolean
  /** 0 before the first. */
  iteration: number
  toolCalls: ToolCallState[]
  streamingText: string
  /** The length of `streamingText` when the iteration began. */
  earlierLength?: number
  startedAt: number
  completedAt: number | null
}

const TOOL_CALL_LIMIT = 120
const FINISHED_LIMIT = 80
const HISTORY_LIMIT = 200
const TEXT_LIMIT = 12000

export interface SubAgents {
  /** By the id of the tool call that started them, in the order in which they started or ended. */
  activeSubAgents: Record<string, SubAgentState>
  completedSubAgents: Record<string, SubAgentState>
  /** Oldest first. */
  subAgentHistory: SubAgentState[]
}

export function applySubAgentEvent(state: SubAgents, event: SubAgentEvent, now: number): Partial<SubAgents> {
  const { activeSubAgents } = state
  const { toolUseId } = event
  if (event.type === 'sub_agent_start') {
    const { [toolUseId]: _earlier, ...others } = activeSubAgents
    return { activeSubAgents: { ...others, [toolUseId]: startSubAgent(event, now) } }
  }
  const subAgent = activeSubAgents[toolUseId]
  if (!subAgent) return state
  const replace = (patch: Partial<SubAgentState>) => ({
    activeSubAgents: { ...activeSubAgents, [toolUseId]: { ...subAgent, ...patch } },
  })

  switch (event.type) {
    case 'sub_agent_iteration':
      return replace({ iteration: event.iteration, earlierLength: subAgent.streamingText.length })
    case 'sub_agent_attempt_failed':
      return replace({ streamingText: subAgent.streamingText.slice(0, subAgent.earlierLength ?? 0) })
    case 'sub_agent_tool_call': {
      const call = limitToolCall(event.toolCall)
      const earlier = subAgent.toolCalls.findLast(({ id }) => id === call.id)
      const toolCalls = put(subAgent.toolCalls, earlier ? layOver(earlier, call) : call, TOOL_CALL_LIMIT)
      return toolCalls === subAgent.toolCalls ? state : replace({ toolCalls })
    }
    case 'sub_agent_text_delta':
      if (subAgent.streamingText.length > TEXT_LIMIT) return state
      return replace({ streamingText: cutText(subAgent.streamingText + event.text, TEXT_LIMIT) })
    case 'sub_agent_end': {
      const { [toolUseId]: ended, ...others } = activeSubAgents
      const { [toolUseId]: _earlier, ...finished } = state.completedSubAgents
      const completed = { ...finished, [toolUseId]: { ...subAgent, isRunning: false, completedAt: now } }
      return {
        activeSubAgents: others,
        completedSubAgents: Object.fromEntries(Object.entries(completed).slice(-FINISHED_LIMIT)),
      }
    }
    default:
      return event satisfies never
  }
}

/**
 * A new turn of the session begins, and its finished sub-agents go into the history. A teammate's sub-agent may still be
 * running; it ends later.
 */
export function endTurn(state: SubAgents, sessionId: string): Partial<SubAgents> {
  const { ofSession, others } = split(state.completedSubAgents, sessionId)
  if (!ofSession.length) return state
  return {
    completedSubAgents: others,
    subAgentHistory: [...state.subAgentHistory, ...ofSession].slice(-HISTORY_LIMIT),
  }
}

export function dropSubAgents(state: SubAgents, sessionId: string): SubAgents {
  const history = state.subAgentHistory.filter((subAgent) => subAgent.sessionId !== sessionId)
  return {
    activeSubAgents: split(state.activeSubAgents, sessionId).others,
    completedSubAgents: split(state.completedSubAgents, sessionId).others,
    subAgentHistory: history.length < state.subAgentHistory.length ? history : state.subAgentHistory,
  }
}

/** All sub-agents of a session that is about to be deleted, marked as ended, in case the session is restored. */
export function restingSubAgents(state: SubAgents, sessionId: string, now: number): SubAgentState[] {
  const { activeSubAgents, completedSubAgents, subAgentHistory } = state
  const runs = [...subAgentHistory, ...Object.values(completedSubAgents), ...Object.values(activeSubAgents)]
  return runs
    .filter((subAgent) => subAgent.sessionId === sessionId)
    .map((run) => (run.isRunning ? { ...run, isRunning: false, completedAt: now } : run))
}

export function bringBackSubAgents(state: SubAgents, resting: SubAgentState[]): Partial<SubAgents> {
  if (!resting.length) return state
  const history = [...state.subAgentHistory, ...resting]
  const byAge = (one: SubAgentState, other: SubAgentState) => one.startedAt - other.startedAt
  return { subAgentHistory: history.toSorted(byAge).slice(-HISTORY_LIMIT) }
}

function startSubAgent({ subAgentName, toolUseId, sessionId }: SubAgentEvent, now: number): SubAgentState {
  return {
    name: subAgentName,
    toolUseId,
    sessionId,
    isRunning: true,
    iteration: 0,
    toolCalls: [],
    streamingText: '',
    startedAt: now,
    completedAt: null,
  }
}

function split(subAgents: Record<string, SubAgentState>, sessionId: string) {
  const ofSession = Object.values(subAgents).filter((subAgent) => subAgent.sessionId === sessionId)
  if (!ofSession.length) return { ofSession, others: subAgents }
  const others = Object.entries(subAgents).filter(([, subAgent]) => subAgent.sessionId !== sessionId)
  return { ofSession, others: Object.fromEntries(others) }
}
