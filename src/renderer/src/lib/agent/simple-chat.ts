/** The answer of a session in mode "chat": an agent without tools, which is told nothing of the machine that it runs on. */
import type { ProviderConfig } from '../../base/api/provider.ts'
import { ipcClient } from '../../base/ipc/ipc-client.ts'
import { runAgentLoop } from './agent-loop.ts'
import { limitsOf } from './compression/context-compression.ts'
import { keepReminder } from './keep-reminder.ts'
import { tellPlainChat } from './prompt/dynamic-context.ts'
import { readConversation } from './replaced-messages.ts'
import { createRunRecorder } from './run-recorder.ts'
import { getRunSteps } from './run-steps.ts'
import type { Run } from './runs.ts'
import type { Work } from './side.ts'

/** Fills the empty assistant message that ends the session. Never fails: the user is told. */
export async function runSimpleChat(
  run: Run,
  answerId: string,
  work: Work,
  provider: ProviderConfig,
): Promise<void> {
  const { sessionId, signal } = run
  const recorder = createRunRecorder(run, answerId, provider)
  const messages = tellPlainChat(readConversation(sessionId, answerId))
  keepReminder(sessionId, messages)
  const config = { provider, tools: [], signal, contextCompression: limitsOf(provider, messages) }
  // A team may go on while its lead only talks, and reports at the end of each answer.
  for (const { follow } of getRunSteps())
    if (follow) run.whenEnded(follow({ ...run, ...work, addUsage: recorder.addUsage }))
  try {
    for await (const event of runAgentLoop(messages, config, { sessionId, signal, ipc: ipcClient })) {
      if (signal.aborted) return
      recorder.record(event)
    }
  } catch (error) {
    recorder.fail('Chat failed', error)
  }
}
