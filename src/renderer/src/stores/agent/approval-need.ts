import type { SessionToolCalls } from './tool-call-lists.ts'
import type { ApprovalNeed, ToolCallState } from './tool-calls.ts'

/** What decides, beside the call itself, whether the user is asked about it. */
interface Situation extends Partial<Pick<SessionToolCalls, 'approvedToolNames'>> {
  /** The user has switched the questions off. */
  autoApprove: boolean
  /** The conversation holds what strangers have written in a chat, so the agent may be doing what they want. */
  holdsChat?: boolean
}

/** Whether the user is asked about a call that needs his approval, and how long his yes holds. False: it runs unasked. */
export function findApprovalNeed(
  { name, requiresApproval }: Pick<ToolCallState, 'name' | 'requiresApproval'>,
  { autoApprove, holdsChat, approvedToolNames = [] }: Situation,
): ApprovalNeed {
  if (holdsChat || requiresApproval === 'each time') return 'each time'
  if (autoApprove) return false
  return !approvedToolNames.includes(name)
}
