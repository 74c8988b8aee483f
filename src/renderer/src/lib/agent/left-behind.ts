/**
 * What an agent did for a message that the user has reworded since. The model no longer sees that message, but the changes
 * are still there.
 */
import {
  blocksOf,
  type LeftBehind,
  type PlaceOfWork,
  type ToolResultBlock,
  type ToolUseBlock,
  type UnifiedMessage,
} from '../../base/api/messages.ts'
import { reminderOf } from '../../base/api/reminders.ts'
import { pathFrom } from '../../base/ipc/fs-path.ts'
import { wasNotRun } from '../../stores/chat/call-endings.ts'
import { resolveToolPath } from '../tools/tool-paths.ts'
import { parseSubAgentMeta } from './sub-agents/meta.ts'
import { toolRegistry } from './tool-registry.ts'

/**
 * A call joined with how it ended, since the two stand in separate blocks.
 */
type EndedCall = Pick<ToolUseBlock, 'name' | 'input'> & Pick<ToolResultBlock, 'failure'> & { output: unknown }

export function findLeftBehind(replaced: UnifiedMessage[]): LeftBehind | undefined {
  const changedFiles = new Set<string>()
  const otherCalls = new Set<string>()
  // The messages must come in their order: a place holds for the calls after it until another
  // reminder names a new one.
  let place: PlaceOfWork = {}

  const note = ({ name, input, failure, output }: EndedCall): void => {
    // A tool that is no longer registered has neither property, so its call is noted by name.
    const { changedFile, isReadOnly } = toolRegistry.get(name) ?? {}
    const { meta } = parseSubAgentMeta(typeof output === 'string' ? output : '')
    // A call that never ran or was denied has left nothing behind.
    if (wasNotRun({ failure }) || failure?.reason === 'denied') return
    // For a sub-agent, its own calls are noted in its stead, however deep they are nested. The
    // empty output is for calls that carry none.
    if (meta) for (const call of meta.toolCalls) note({ output: '', ...call })
    else if (changedFile && !failure) changedFiles.add(resolveToolPath(changedFile(input), place))
    // A file that could not be changed is as it was, unless the call was ended in the middle. A teammate may do anything.
    else if (changedFile ? isHalfDone(failure) : !isReadOnly || input.run_in_background) otherCalls.add(name)
  }

  // Results find their call by id. A call without a result is not noted.
  const calls = new Map<string, ToolUseBlock>()
  for (const message of replaced) {
    const { workedIn, leftBehind } = reminderOf(message) ?? {}
    place = workedIn ?? place
    // What an earlier rewording left behind is carried on, so it is not lost when the user rewords
    // again.
    for (const path of leftBehind?.changedFiles ?? []) changedFiles.add(path)
    for (const call of leftBehind?.otherCalls ?? []) otherCalls.add(call)
    for (const block of blocksOf(message)) {
      if (block.type === 'tool_use') calls.set(block.id, block)
      const call = block.type === 'tool_result' && calls.get(block.toolUseId)
      if (call) note({ ...call, failure: block.failure, output: block.content })
    }
  }
  return changedFiles.size || otherCalls.size
    ? { changedFiles: [...changedFiles], otherCalls: [...otherCalls] }
    : undefined
}

/**
 * False without a failure.
 */
const isHalfDone = (failure: EndedCall['failure']): boolean =>
  failure?.reason === 'stopped' || failure?.reason === 'interrupted'

/**
 * At least one list must hold something, or the sentence would name nothing; findLeftBehind
 * answers undefined in that case.
 */
export function describeLeftBehind(
  { changedFiles, otherCalls }: LeftBehind,
  folder: string | undefined,
): string {
  const names = changedFiles.map((path) => `\`${pathFrom(folder, path)}\``).join(', ')
  const done = [
    ...(names ? [`your changes to ${names}`] : []),
    ...(otherCalls.length ? [`whatever was done by ${otherCalls.join(', ')}`] : []),
  ]
  // With both parts it reads "your changes to `a.ts`, and whatever was done by" and the names of
  // the tools.
  return `- This message replaces an earlier one, which was taken back with your answer. What you did for that stays: ${done.join(', and ')}. Check whether it fits this message.`
}
