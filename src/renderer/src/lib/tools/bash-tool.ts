/** Runs a shell command: most to their end while their output is shown, servers and their like in the background. */
import type { CommandResult } from '#shared/services/command-operations.ts'
import { withoutControls } from '#shared/without-controls.ts'
import { joinFsPath } from '../../base/ipc/fs-path.ts'
import { sessionCommands } from '../../base/ipc/session-commands.ts'
import { useAgentStore } from '../../stores/agent-store.ts'
import type { ToolRegistry } from '../agent/tool-registry.ts'
import { detach, isAnnouncement, isDetached, tellDetached } from './detached-command.ts'
import { noteTold, takeEndedCommands } from './ended-commands.ts'
import { getRealPath, isOnOtherComputer, namesOwnFolder } from './file-reach.ts'
import { createLiveOutput } from './live-output.ts'
import { isLikelyLongRunningCommand } from './long-running-command.ts'
import { beginsAtHome, isInside, normalizePath, resolveToolPath } from './tool-paths.ts'
import type { CallAnswer, ToolContext, ToolHandler } from './tool-types.ts'

const DEFAULT_BASH_TIMEOUT_MS = 600_000
/** How much of each output the host passes on. */
const STDOUT_LIMIT = 50_000
const STDERR_LIMIT = 10_000
/** The end of a long output is kept, since there a build or a test tells what has failed. */
const END_LENGTH = 4000

export function registerBashTools(registry: ToolRegistry): void {
  registry.register(bashHandler)
}

export const bashHandler: ToolHandler = {
  forStrangers: 'unasked',
  group: 'shell',
  definition: {
    name: 'Bash',
    description: 'Execute a shell command',
    inputSchema: {
      type: 'object',
      properties: {
        command: { type: 'string', description: 'The command to execute' },
        cwd: {
          type: 'string',
          description: 'Folder to run in, absolute or relative to the working folder',
        },
        timeout: {
          type: 'number',
          description: 'Timeout in milliseconds (max 3600000, default 600000)',
        },
        run_in_background: {
          type: 'boolean',
          description:
            'Run command in background without blocking; if omitted, long-running commands are auto-detected',
        },
        force_foreground: {
          type: 'boolean',
          description:
            'Force foreground execution for long-running commands (default false; use only when necessary)',
        },
        description: { type: 'string', description: '5-10 word description of the command' },
      },
      required: ['command'],
    },
  },

  async execute(input, context) {
    const command = typeof input.command === 'string' ? input.command : ''
    if (!command.trim()) return tellEnd({ exitCode: 1, stderr: 'Missing command' })
    const place = { ...context, workingFolder: folderOf(input, context) }
    // Removes a "&" at the end: with it, the shell would end at once, and nobody could watch or stop what it has started.
    const line = command.replace(/\s*(?<!&)&\s*$/, '')
    const isMeant = input.run_in_background === true || line !== command
    const isBackground = !input.force_foreground && (isMeant || isLikelyLongRunningCommand(line))
    const run = async () => {
      if (!isBackground || (context.sshConnectionId && isDetached(command)))
        return runToEnd(command, readTimeout(input.timeout), place)
      return context.sshConnectionId
        ? tellDetached(await runToEnd(detach(line), DEFAULT_BASH_TIMEOUT_MS, place))
        : startInBackground(line, input.description, place)
    }
    const answer = await run()
    const meanwhile = tellEarlier(context)
    return tellEnd({ ...answer, ...(meanwhile && { meanwhile }) })
  },

  requiresApproval(input, context) {
    const { bot } = context
    // The application's folder holds the settings that say whether the user is asked, so a yes never covers the next
    // command.
    const folder = input.cwd ? folderOf(input, context) : ''
    if (namesOwnFolder(`${folder} ${input.command}`, context)) return bot ? true : 'each time'
    return !bot?.permissions.allowShell
  },
  findFolder,
}

/** The failure names only the exit code, since the output says why the command failed. */
function tellEnd(answer: object): CallAnswer {
  const { exitCode } = answer as Partial<CommandResult>
  const failure = exitCode ? { reason: 'exitCode', error: `exit ${exitCode}` } : undefined
  return { content: JSON.stringify(answer), failure }
}

/**
 * Tells how earlier background commands have ended. Sub-agents and teammates are not told, since they did not start them.
 */
const tellEarlier = ({ sessionId, subAgent, teammate, bot }: ToolContext): string =>
  subAgent || teammate ? '' : takeEndedCommands(sessionId, bot !== undefined).join(' ')

function folderOf({ cwd }: Record<string, unknown>, context: ToolContext): string | undefined {
  if (typeof cwd !== 'string' || !cwd.trim()) return context.workingFolder
  const path = resolveToolPath(cwd, context)
  // Resolves "..", since the user is asked about this path and has to see where it leads.
  return /(^|[\\/])\.\.([\\/]|$)/.test(path) ? normalizePath(path) : path
}

/** The folder that the user reads in the question: the place to which a link leads, and not the link. */
async function findFolder(input: Record<string, unknown>, context: ToolContext): Promise<string | undefined> {
  const { workingFolder } = context
  const folder = folderOf(input, context)
  if (!folder || folder === workingFolder || beginsAtHome(folder)) return folder
  if (isOnOtherComputer(folder, context)) return folder
  try {
    const [real, root] = await Promise.all([
      getRealPath(folder, context),
      workingFolder && getRealPath(workingFolder, context),
    ])
    // The user knows his folder by the name under which he has opened it.
    return workingFolder && root && isInside(real, root)
      ? joinFsPath(workingFolder, real.slice(root.length))
      : real
  } catch {
    // A folder that cannot be looked up is named as given: no command can run in it either.
    return folder
  }
}

function readTimeout(input: unknown): number {
  const timeout = Number(input)
  return timeout > 0 ? timeout : DEFAULT_BASH_TIMEOUT_MS
}

let execCounter = 0

async function runToEnd(command: string, timeout: number, context: ToolContext) {
  const { sessionId, workingFolder, sshConnectionId, currentToolUseId: toolUseId, signal } = context
  const { updateToolCall, registerForegroundShellExec, clearForegroundShellExec } = useAgentStore.getState()
  const execId = `exec-${Date.now()}-${++execCounter}`
  const output = createLiveOutput((text) => {
    if (sessionId !== undefined && toolUseId !== undefined)
      updateToolCall(sessionId, toolUseId, { output: text })
  })
  let end = ''
  const hear = (piece: string) => {
    end = (end + piece).slice(-END_LENGTH)
    output.add(piece)
  }
  const commands = sessionCommands(context)
  // Stops the command and not the request: what it has printed until then is still wanted.
  const abort = () => commands.stop(execId)
  signal.addEventListener('abort', abort)
  if (toolUseId !== undefined) registerForegroundShellExec(toolUseId, { execId, sshConnectionId })
  try {
    signal.throwIfAborted()
    const request = { command, timeout, cwd: workingFolder || undefined, execId }
    return toPlain(tellCut(await commands.run(request, hear), end.toWellFormed()))
  } finally {
    signal.removeEventListener('abort', abort)
    if (toolUseId !== undefined) clearForegroundShellExec(toolUseId)
    output.end()
  }
}

/** A model that sees only the beginning should not take it for the whole. */
function tellCut(result: CommandResult, end: string): CommandResult & { note?: string } {
  if (result.stdout.length < STDOUT_LIMIT && result.stderr.length < STDERR_LIMIT) return result
  const note = 'Only the beginning of the output is shown. Write it to a file to search or read the rest.'
  return { ...result, note: `${note} It ends with:\n${end}` }
}

/** Removes colour codes, which some programs print even when no terminal reads them. They can be half of the tokens. */
function toPlain(result: CommandResult & { note?: string }) {
  const { stdout, stderr, note } = result
  return {
    ...result,
    stdout: withoutControls(stdout),
    stderr: withoutControls(stderr),
    ...(note && { note: withoutControls(note) }),
  }
}

async function startInBackground(command: string, wish: unknown, context: ToolContext) {
  const { sessionId, workingFolder, currentToolUseId: toolUseId, signal, ipc, bot } = context
  const description = typeof wish === 'string' ? wish : undefined
  const cwd = workingFolder || undefined
  const metadata = { source: 'bash-tool', sessionId, toolUseId, description, botId: bot?.id }
  const { id, log } = await ipc.invoke('ProcessManager.spawnProcess', { command, cwd, metadata })
  const { registerBackgroundProcess, stopBackgroundProcess } = useAgentStore.getState()
  registerBackgroundProcess({ id, command, cwd, log, ...metadata })
  // Stopping the run during the start also ends the command, since the model has not been told of it yet.
  const stop = () => void stopBackgroundProcess(id)
  signal.addEventListener('abort', stop)
  if (signal.aborted) stop()
  await untilSettled(id)
  signal.removeEventListener('abort', stop)
  const { status, exitCode, output } = useAgentStore.getState().backgroundProcesses[id] ?? {}
  const answer = { processId: id, stdout: withoutControls(output ?? '') }
  if (status !== 'running') {
    noteTold(id)
    return { exitCode, ...answer }
  }
  const { endedBy } = await ipc.invoke('ProcessManager.getStatus', { id })
  const facts = [log && `What it prints is in ${log}`, endedBy && `"${endedBy}" ends it`].filter(Boolean)
  return { ...answer, note: `It goes on in the background. ${facts.join('; ')}.` }
}

/** Once a server has printed nothing for this long, it has said where it listens, or why it cannot. */
const SILENCE_MS = 1000
/** How long a script may take to say something of its own, which some never do. */
const LONGEST_START_MS = 5000
const LONGEST_LOOK_MS = 10_000

/** Settles once the process has ended, or has printed something and then fallen silent. */
function untilSettled(id: string): Promise<void> {
  return new Promise((resolve) => {
    let silence: ReturnType<typeof setTimeout> | undefined
    let heard = ''
    const end = () => {
      clearTimeout(silence)
      clearTimeout(limit)
      stopListening()
      resolve()
    }
    const look = () => {
      const { status, output = '' } = useAgentStore.getState().backgroundProcesses[id] ?? {}
      if (status !== 'running') return end()
      if (output === heard) return
      heard = output
      clearTimeout(silence)
      silence = setTimeout(end, isAnnouncement(output) ? LONGEST_START_MS : SILENCE_MS)
    }
    const limit = setTimeout(end, LONGEST_LOOK_MS)
    const stopListening = useAgentStore.subscribe(look)
    look()
  })
}
