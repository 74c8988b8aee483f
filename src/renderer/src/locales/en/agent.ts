import { contextCompression } from './agent/context-compression.ts'

/** Texts for the model, not for the screen: they go into a conversation that is being shortened. */
export const enAgent = {
  contextCompression,
}
