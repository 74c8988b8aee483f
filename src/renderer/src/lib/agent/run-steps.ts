/**
 * How features join the runs of the agents. Each writes its step in a file of its own and adds a line to
 * `features/run-steps.ts`, whose list is handed over at the start: the steps stand on the runs, never the runs on them.
 */

import type { CallFailure, TokenUsage, UnifiedMessage } from '../../base/api/messages.ts'
import type { ToolDefinition } from '../../base/api/provider.ts'
import type { Session } from '../../stores/chat/session.ts'
import type { ToolContext } from '../tools/tool-types.ts'
import type { SystemPromptOptions } from './prompt/prompt-run.ts'
import type { Run } from './runs.ts'
import type { Work } from './side.ts'
import type { AgentEvent, AgentLoopConfig } from './types.ts'

export interface RunStep {
  /** The user has written in the session, whatever becomes of the message. */
  userWrote?(sessionId: string): void
  /** Whether the session can work now. Tells the user what is wrong; the transcript has not changed yet. */
  check?(session: Session): Promise<boolean>
  /** What the model reads of the conversation. */
  selectMessages?(messages: UnifiedMessage[], run: AgentRun): UnifiedMessage[]
  /** Parts of the system prompt, in place of those that hold for all runs. */
  describe?(run: AgentRun): Partial<SystemPromptOptions> | undefined
  /** The tools are about to be collected: registers those that come and go. */
  prepare?(run: AgentRun): void | Promise<void>
  /** The tools that the model is offered. */
  selectTools?(tools: ToolDefinition[], run: AgentRun): ToolDefinition[]
  /** Why the run may not call a tool any more that it was offered. The model reads it. */
  refuseCall?(name: string, run: AgentRun): CallFailure | undefined
  /** How many rounds the run may have, and what its summaries have to heed, in place of what holds for all runs. */
  limit?(work: Work): Pick<AgentLoopConfig, 'maxIterations' | 'summaryFocus'>
  /** What the tools of the run, and of all who work on its behalf, find in their context besides. */
  addContext?(work: Work): Partial<ToolContext>
  /** Called with each event of the run, once it stands in the stores. */
  hear?(event: AgentEvent, run: AgentRun): void
  /** Answers what to do when the run ends. */
  follow?(run: AgentRun): () => void
  /** The user has stopped the session's work, or the session is gone. There may be no run. */
  stop?(sessionId: string): void
}

export interface AgentRun extends Run, Work {
  /** Counts the tokens that others have used on the run's behalf, such as a sub-agent. */
  addUsage(usage: TokenUsage): void
}

let handedOver: RunStep[] | undefined

export function handOverRunSteps(steps: RunStep[]): void {
  handedOver = steps
}

/** Fails before the steps were handed over: a run without them would lack what limits it. */
export function getRunSteps(): RunStep[] {
  if (!handedOver) throw new Error('The steps of the runs have not been handed over.')
  return handedOver
}

/** Where steps say different things, the last one holds. */
export const joinSteps = <Part extends object>(ask: (step: RunStep) => Part | undefined): Partial<Part> =>
  Object.assign({}, ...getRunSteps().map(ask))
