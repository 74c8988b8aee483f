import type { SubAgentEvent } from '../../../stores/agent/sub-agent-events.ts'
import { useAgentStore } from '../../../stores/agent-store.ts'
import { createEventBus } from '../event-bus.ts'

/** What the sub-agents of all sessions report. */
export const subAgentEvents = createEventBus<SubAgentEvent>()

const TEXT_FLUSH_MS = 60

/** Keeps the store up to date. Text is collected first, as every change of the store is looked at by many views. */
export function showSubAgents(): () => void {
  const texts = new Map<string, SubAgentEvent & { type: 'sub_agent_text_delta' }>()
  let timer: ReturnType<typeof setTimeout> | undefined
  const flush = () => {
    clearTimeout(timer)
    timer = undefined
    const collected = [...texts.values()]
    texts.clear()
    for (const event of collected) useAgentStore.getState().handleSubAgentEvent(event)
  }
  return subAgentEvents.on((event) => {
    if (event.type !== 'sub_agent_text_delta') {
      flush()
      useAgentStore.getState().handleSubAgentEvent(event)
      return
    }
    const { toolUseId, text } = event
    texts.set(toolUseId, { ...event, text: (texts.get(toolUseId)?.text ?? '') + text })
    timer ??= setTimeout(flush, TEXT_FLUSH_MS)
  })
}
