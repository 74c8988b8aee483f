import type { ToolRegistry } from '../agent/tool-registry.ts'
import { lsHandler, readHandler } from './read-tools.ts'
import { editHandler, multiEditHandler, writeHandler } from './write-tools.ts'

/** The tools of the file system, in the order in which models are offered them. */
export function registerFsTools(registry: ToolRegistry): void {
  for (const handler of [readHandler, writeHandler, editHandler, multiEditHandler, lsHandler]) {
    registry.register(handler)
  }
}
