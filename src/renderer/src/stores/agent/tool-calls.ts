import type { CallFailure, ReplacedText, ToolResultContent } from '../../base/api/messages.ts'

/** "streaming" while the call's input arrives; then "waiting" until the calls before it have ended. */
export type ToolCallStatus = 'streaming' | 'waiting' | 'pending_approval' | 'running' | 'completed' | 'error'

/**
 * Whether a call needs the user's approval. With "each time", his answer counts for this call alone, no earlier answer counts
 * for it, and he is asked even when he has switched the questions off.
 */
export type ApprovalNeed = boolean | 'each time'

export interface ToolCallState {
  /**
   * The id of the tool_use block. Whoever creates the call sees to it that no other of this window has the same,
   * also in another session: some servers count from 0 in every answer.
   */
  id: string
  name: string
  input: Record<string, unknown>
  status: ToolCallStatus
  /** The teammate or sub-agent that makes the call; nobody for the session's own agent. */
  askedBy?: string
  requiresApproval?: ApprovalNeed
  /** Where a call that waits for approval would work; the conversation may have chosen another folder or machine since. */
  workingFolder?: { path: string; sshConnectionId?: string | undefined } | undefined
  output?: ToolResultContent
  failure?: CallFailure
  replaced?: ReplacedText
  startedAt?: number
  completedAt?: number
}
