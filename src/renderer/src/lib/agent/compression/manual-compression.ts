/** Sums up the conversation on screen because the user wants it. */
import { toast } from 'sonner'
import { guessTokens } from '../../../base/api/context.ts'
import { useChatStore } from '../../../stores/chat-store.ts'
import { explainFailure } from '../explain-failure.ts'
import { describePinnedPlan } from '../plans/pinned-plan.ts'
import { endRun, hasActiveSessionRun } from '../runs.ts'
import { startRunBeforeQueue } from '../send-message.ts'
import { prepareTurn } from '../turn.ts'
import { compressMessages, limitsOf, planCompression } from './context-compression.ts'
import { compressionText, tellCompressed } from './notices.ts'

/**
 * A conversation is too short only when it is below both limits: six rounds with 400 tokens are
 * refused, six with 2,000 are summed up.
 */
const LEAST_ROUNDS = 8
const LEAST_TOKENS = 500

export async function manualCompressContext(focus?: string): Promise<void> {
  const { activeSessionId: sessionId, loadSessionMessages, getSessionMessages } = useChatStore.getState()
  if (!sessionId) return refuse(compressionText('noSession'))
  await loadSessionMessages(sessionId)
  if (hasActiveSessionRun(sessionId)) return refuse(compressionText('isRunning'))
  const turn = await prepareTurn(sessionId, false)
  // Asked again, because a run may have begun while the turn was being prepared. From here to the
  // start of the run nothing is awaited, so no other can come between.
  if (!turn || hasActiveSessionRun(sessionId)) return
  const messages = getSessionMessages(sessionId)
  // Without a token count the gain is measured against the rounds alone, not against the prompt
  // and the tools.
  const plan = planCompression(messages)
  // A summary of a few short messages would be longer than they are.
  const isShort = plan && plan.rounds.length < LEAST_ROUNDS && guessTokens(plan.rounds) < LEAST_TOKENS
  if (!plan || isShort) {
    toast.warning(compressionText('needless'), { description: compressionText('needlessDescription') })
    return
  }

  toast.info(compressionText('began'), { description: compressionText('beganByHandDescription') })
  // Summing up is a run of its own: a message that is sent meanwhile waits, and Stop ends it.
  const run = startRunBeforeQueue(sessionId)
  const { signal } = run
  try {
    const limits = limitsOf(turn.config, messages)
    const compression = await compressMessages(plan, turn.config, {
      ...limits,
      signal,
      focus,
      // Called after the summary is written, so the plan is described as it stands then.
      remind: () => describePinnedPlan(sessionId),
    })
    // Reached only when the whole summary has succeeded; until then the conversation is unchanged.
    useChatStore.getState().addSummary(sessionId, compression.summary, compression.next)
    tellCompressed(compression)
  } catch (error) {
    // The user has stopped it, which is no failure to report.
    if (signal.aborted) return
    console.error('[Manual Compress Error]', error)
    toast.error(compressionText('failed'), { description: explainFailure(error, turn.config) })
  } finally {
    // Also runs after the return above, so a stopped or failed summary does not leave the session
    // busy.
    endRun(run)
  }
}

function refuse(description: string): void {
  toast.error(compressionText('refused'), { description })
}
