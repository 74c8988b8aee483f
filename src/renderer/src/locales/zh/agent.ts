/*
 * Groups the Chinese agent texts, with the English ones as their type.
 */
import type { enAgent } from '../en/agent.ts'
import { contextCompression } from './agent/context-compression.ts'

export const zhAgent: typeof enAgent = {
  contextCompression,
}
