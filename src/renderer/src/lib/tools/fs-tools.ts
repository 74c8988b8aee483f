import type { ToolRegistry } from '../agent/tool-registry.ts'
import { editHandler, multiEditHandler } from './edit-tools.ts'
import { lsHandler, readHandler } from './read-tools.ts'
import { writeHandler } from './write-tool.ts'

/** The tools of the file system, in the order in which models are offered them. */
export function registerFsTools(registry: ToolRegistry): void {
  for (const handler of [readHandler, writeHandler, editHandler, multiEditHandler, lsHandler]) {
    registry.register(handler)
  }
}
