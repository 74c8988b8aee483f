/** The tools that models may call, by name, in the order in which they are offered. */
import type { ToolDefinition } from '../../base/api/provider.ts'
import type { ApprovalNeed } from '../../stores/agent/tool-calls.ts'
import { useSettingsStore } from '../../stores/settings-store.ts'
import type { CallAnswer, ToolContext, ToolHandler } from '../tools/tool-types.ts'
import { catchCall, failCall } from './call-failure.ts'

export interface ToolRegistry {
  /** A name that is already there gets the new handler and keeps its place. */
  register(handler: ToolHandler): void
  unregister(name: string): void
  /** For tools that need an answer of the host first: a run that begins meanwhile waits for them. */
  awaitTools(registration: Promise<void>): void
  whenComplete(): Promise<void>
  get(name: string): ToolHandler | undefined
  has(name: string): boolean
  /** What models are offered: all but those that the settings have switched off. */
  getDefinitions(): ToolDefinition[]
  getNames(): string[]
  /** Never fails: an error becomes an answer that the model can read. */
  execute(name: string, input: Record<string, unknown>, context: ToolContext): Promise<CallAnswer>
  checkRequiresApproval(name: string, input: Record<string, unknown>, context: ToolContext): ApprovalNeed
}

export function createToolRegistry(): ToolRegistry {
  const handlers = new Map<string, ToolHandler>()
  let complete = Promise.resolve()

  return {
    register: (handler) => void handlers.set(handler.definition.name, handler),
    unregister: (name) => void handlers.delete(name),
    awaitTools(registration) {
      // A failure is reported where the tools are registered. Runs go on with the tools that are there.
      complete = registration.catch(() => undefined)
    },
    whenComplete: () => complete,
    get: (name) => handlers.get(name),
    has: (name) => handlers.has(name),
    getDefinitions() {
      const settings = useSettingsStore.getState()
      return [...handlers.values()]
        .filter(({ isOn }) => isOn?.(settings) ?? true)
        .map(({ definition }) => definition)
    },
    getNames: () => [...handlers.keys()],
    async execute(name, input, context) {
      const handler = handlers.get(name)
      if (!handler) return unknownTool(name)
      try {
        const answer = await handler.execute(input, context)
        return typeof answer === 'object' && 'content' in answer ? answer : { content: answer }
      } catch (error) {
        return catchCall(error)
      }
    },
    checkRequiresApproval(name, input, context) {
      const handler = handlers.get(name)
      if (!handler) return true
      return handler.requiresApproval?.(input, context) ?? false
    },
  }
}

export const toolRegistry = createToolRegistry()

/** The answer to a call of a tool that does not exist, or that the run does not offer. */
export function unknownTool(name: string, offered: ToolDefinition[] = []): CallAnswer {
  const names = offered.map((tool) => tool.name).join(', ')
  return failCall('noTool', `Unknown tool: ${name}${names && `. Your tools are ${names}.`}`)
}
