import { type CronAgentLogEntry, type CronExecutionProgress, useCronStore } from '../../stores/job-store.ts'
import type { AgentEvent } from '../agent/types.ts'

const LONGEST_TEXT = 200

export function addLogLine(jobId: string, type: CronAgentLogEntry['type'], content: string): void {
  useCronStore.getState().appendAgentLog({ jobId, timestamp: Date.now(), type, content })
}

/** Shows what the agent of a job does, for whoever looks at its card. */
export function followRun(jobId: string, explain: (error: Error) => string): (event: AgentEvent) => void {
  let progress: CronExecutionProgress = { iteration: 0, toolCalls: 0, currentStep: 'initializing' }
  const note = (change: Partial<CronExecutionProgress>) => {
    progress = { ...progress, ...change }
    useCronStore.getState().updateExecutionProgress(jobId, progress)
  }
  note({})
  return (event) => {
    switch (event.type) {
      case 'iteration_start':
        return note({ iteration: event.iteration })
      case 'thinking_delta':
        // The step is noted once, since a thought comes in hundreds of pieces.
        if (progress.currentStep !== 'thinking') note({ currentStep: 'thinking' })
        return
      case 'attempt_failed':
        // A failed attempt is logged at once, since the next one may come only in minutes.
        if (event.retryAt) addLogLine(jobId, 'error', explain(event.error))
        return
      case 'tool_use_generated': {
        const { name, input } = event.toolUseBlock
        addLogLine(jobId, 'tool_call', `${name} ${describe(input)}`)
        return note({ currentStep: name })
      }
      case 'tool_call_result': {
        const { name, status, failure, output } = event.toolCall
        const type = status === 'error' ? 'error' : 'tool_result'
        addLogLine(jobId, type, describe(output ?? failure?.error ?? 'ok'))
        return note({ currentStep: name, toolCalls: progress.toolCalls + 1 })
      }
    }
  }
}

/** The log has one line for each call and each result: of an object, the first text that says something. */
function describe(value: unknown): string {
  const read = typeof value === 'string' ? parse(value) : value
  const texts = Object.values(read ?? {}).filter((part) => typeof part === 'string' && part.trim())
  const text = typeof read === 'object' ? (texts[0] ?? JSON.stringify(read)) : String(read)
  return String(text).slice(0, LONGEST_TEXT).replace(/\s+/g, ' ')
}

function parse(text: string): unknown {
  try {
    return text.startsWith('{') ? JSON.parse(text) : text
  } catch {
    return text
  }
}
