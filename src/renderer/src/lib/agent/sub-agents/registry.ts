/** The specialised agents that the Task tool can run, by name, in the order in which models are told of them. */
import type { AgentInfo } from '#shared/services/agents.ts'
import { createEventBus } from '../event-bus.ts'

export type SubAgentDefinition = AgentInfo

export interface SubAgentRegistry {
  /** A name that is already there gets the new definition and keeps its place. */
  register(definition: SubAgentDefinition): void
  unregister(name: string): void
  get(name: string): SubAgentDefinition | undefined
  has(name: string): boolean
  getAll(): SubAgentDefinition[]
  getNames(): string[]
  /** Calls the listener when a definition was added or removed; answers the function that ends this. */
  subscribe(listener: () => void): () => void
}

function createSubAgentRegistry(): SubAgentRegistry {
  const definitions = new Map<string, SubAgentDefinition>()
  const changes = createEventBus<void>()
  return {
    register(definition) {
      definitions.set(definition.name, definition)
      changes.emit()
    },
    unregister(name) {
      definitions.delete(name)
      changes.emit()
    },
    subscribe: changes.on,
    get: (name) => definitions.get(name),
    has: (name) => definitions.has(name),
    getAll: () => [...definitions.values()],
    getNames: () => [...definitions.keys()],
  }
}

export const subAgentRegistry = createSubAgentRegistry()
