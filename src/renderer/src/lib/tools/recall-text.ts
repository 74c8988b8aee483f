/**
 * Finds out what an agent knows of a file from before the last restart. Its conversation holds all that it has read and
 * written, and with that in mind it may write a file anew that its user has changed since.
 */
import { blocksOf, type ToolUseBlock } from '../../base/api/messages.ts'
import { isObject } from '../../base/api/wire-json.ts'
import { hashText } from '../../base/ipc/text-change.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import { applyEdit, rewriteText } from './exact-edits.ts'
import { IN_PART } from './known-texts.ts'
import { normalizePath, resolveToolPath } from './tool-paths.ts'
import type { ToolContext } from './tool-types.ts'

export async function recallHash(context: ToolContext, path: string): Promise<string | undefined> {
  const { sessionId, teammate, subAgent } = context
  // Only the session's own agent has a conversation to look in: teammates and sub-agents begin anew.
  if (sessionId === undefined || teammate || subAgent !== undefined) return undefined
  const wanted = normalizePath(path)
  const blocks = useChatStore.getState().getSessionMessages(sessionId).flatMap(blocksOf)
  const calls = new Map<string, ToolUseBlock>()
  let text: string | undefined
  let hasSeen = false
  for (const block of blocks) {
    if (block.type === 'tool_use') calls.set(block.id, block)
    if (block.type !== 'tool_result' || typeof block.content !== 'string') continue
    const call = calls.get(block.toolUseId)
    if (!call || block.isError) continue
    if (normalizePath(resolveToolPath(call.input.file_path, context)) !== wanted) continue
    hasSeen ||= call.name === 'Read'
    text = follow(text, call, block.content)
  }
  if (text !== undefined) return hashText(text)
  return hasSeen ? IN_PART : undefined
}

/** The file's text as the agent knows it after this call. */
function follow(known: string | undefined, { name, input }: ToolUseBlock, result: string) {
  const isPart = input.offset != null || input.limit != null
  if (name === 'Read') return isPart ? known : result
  if (name === 'Write') return rewriteText(known ?? '', String(input.content))
  const edits =
    name === 'Edit' ? [input] : name === 'MultiEdit' && Array.isArray(input.edits) ? input.edits : []
  return edits.filter(isObject).reduce<string | undefined>((text, edit) => {
    const { old_string: oldText, new_string: newText, replace_all: replaceAll } = edit
    const change = { oldText: String(oldText), newText: String(newText), isEverywhere: Boolean(replaceAll) }
    return text === undefined ? undefined : applyEdit(text, change)
  }, known)
}
