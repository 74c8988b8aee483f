import { useEffect, useMemo, useState } from 'react'
import { useShallow } from 'zustand/react/shallow'
import {
  blocksOf,
  type ToolResultBlock,
  type ToolUseBlock,
  type UnifiedMessage,
} from '../../../base/api/messages.ts'
import { sessionFiles } from '../../../base/ipc/session-files.ts'
import { findChatFolder } from '../../../lib/bots/caller.ts'
import { resolveToolPath } from '../../../lib/tools/tool-paths.ts'
import { useAgentStore } from '../../../stores/agent-store.ts'
import { findSession } from '../../../stores/chat/state.ts'
import { useChatStore } from '../../../stores/chat-store.ts'
import { useTeamStore } from '../../../stores/team-store.ts'
import { type ToolCallView, viewToolCall } from '../../chat/tool-call/call-view.ts'
import { useToolCalls } from '../../chat/tool-call/use-tool-calls.ts'
import { useSessionId } from '../session-state.ts'
import { concernsFiles, findArtifacts } from './artifacts.ts'

/**
 * All calls of the conversation on screen that change files: first those of sub-agents and teammates, then its own agent's.
 */
function useFileCalls(): ToolCallView[] {
  const blocks = useChatStore(
    useShallow((state) => {
      const session = findSession(state, state.activeSessionId)
      return session ? findBlocks(session.messages, findChatFolder(session)) : []
    }),
  )
  const [uses, results] = useMemo(() => {
    const results = blocks.filter((block) => block.type === 'tool_result')
    return [
      blocks.filter((block) => block.type === 'tool_use'),
      new Map(results.map((result) => [result.toolUseId, result])),
    ]
  }, [blocks])
  const own = useToolCalls(uses, results)
  return [...useHelperCalls(), ...own]
}

/** The files that still exist: some are written only for a moment, as by a skill. */
export function useArtifacts(): ReturnType<typeof findArtifacts> {
  const calls = useFileCalls()
  const session = useChatStore((state) => findSession(state, state.activeSessionId))
  const { workingFolder, sshConnectionId } = session ?? {}
  const locate = (path: string) => resolveToolPath(path, { workingFolder, sshConnectionId })
  const { modified, deleted } = findArtifacts(calls, locate)
  const gone = useGoneFiles(
    modified.map(({ path }) => locate(path)),
    sshConnectionId,
  )
  return { modified: modified.filter(({ path }) => !gone.includes(locate(path))), deleted }
}

/** Looks for the files when one is added, and when the agent's work begins or ends. */
function useGoneFiles(paths: string[], sshConnectionId: string | undefined): string[] {
  const [gone, setGone] = useState<string[]>([])
  const sessionId = useSessionId() ?? ''
  const status = useAgentStore(({ runningSessions }) => runningSessions[sessionId])
  const wanted = paths.join('\n')
  // biome-ignore lint/correctness/useExhaustiveDependencies: by the end of the work a command may have removed a file.
  useEffect(() => {
    const stop = new AbortController()
    const isGone = async (path: string) => {
      const request = { path, limit: 1, most: 1 }
      const answer = await sessionFiles({ sshConnectionId })('readText', request, stop.signal)
      return answer.error !== undefined && answer.code === 'ENOENT' ? path : []
    }
    // Where nobody can look, as on a server that is not connected, the files stay listed.
    Promise.all(wanted.split('\n').filter(Boolean).map(isGone)).then(
      (found) => !stop.signal.aborted && setGone(found.flat()),
      () => undefined,
    )
    return () => stop.abort()
  }, [wanted, sshConnectionId, status])
  return gone
}

export function useArtifactCount(): number {
  const { modified, deleted } = useArtifacts()
  return modified.length + deleted.length
}

type CallBlock = ToolUseBlock | ToolResultBlock

/** The calls of each message: most messages stay the same while an answer grows. */
const known = new WeakMap<UnifiedMessage, CallBlock[]>()

/**
 * `chatFolder` is where the agent works for the people of a bot's chat. Its calls stand among those for the bot's owner,
 * which have another folder.
 */
function findBlocks(messages: UnifiedMessage[], chatFolder: string | undefined): CallBlock[] {
  const ids = new Set<string>()
  return messages.flatMap((message) => {
    const isInChat = message.source === 'bot' && chatFolder !== undefined
    const blocks =
      known.get(message) ??
      blocksOf(message)
        .filter(isOfCall)
        .map((block) => (isInChat ? locateIn(chatFolder, block) : block))
    known.set(message, blocks)
    for (const block of blocks) if (block.type === 'tool_use') ids.add(block.id)
    return blocks.filter((block) => block.type === 'tool_use' || ids.has(block.toolUseId))
  })
}

function locateIn(workingFolder: string, block: CallBlock): CallBlock {
  if (block.type === 'tool_result' || !block.input.file_path) return block
  return {
    ...block,
    input: { ...block.input, file_path: resolveToolPath(block.input.file_path, { workingFolder }) },
  }
}

const isOfCall = (block: ReturnType<typeof blocksOf>[number]): block is CallBlock =>
  block.type === 'tool_result' || (block.type === 'tool_use' && concernsFiles(block))

function useHelperCalls(): ToolCallView[] {
  const sessionId = useSessionId() ?? undefined
  const subAgents = useAgentStore(
    useShallow(({ subAgentHistory, completedSubAgents, activeSubAgents }) =>
      [...subAgentHistory, ...Object.values(completedSubAgents), ...Object.values(activeSubAgents)]
        .filter((subAgent) => subAgent.sessionId === sessionId)
        .flatMap(({ toolCalls }) => toolCalls.filter(concernsFiles)),
    ),
  )
  const teammates = useTeamStore(
    useShallow(({ teamHistory, getSessionTeam }) =>
      [...teamHistory.filter((team) => team.sessionId === sessionId), getSessionTeam(sessionId)].flatMap(
        (team) => team?.members.flatMap(({ toolCalls }) => toolCalls.filter(concernsFiles)) ?? [],
      ),
    ),
  )
  return [...subAgents, ...teammates].map((call) => viewToolCall(call, call, undefined))
}
