/** How the tool calls of one answer begin: which of them may, which ask first, and what each learns of its run. */
import type { CallFailure, ReplacedText } from '../../base/api/messages.ts'
import type { ToolCallState } from '../../stores/agent/tool-calls.ts'
import { ending } from '../../stores/chat/call-endings.ts'
import { mayCall } from '../bots/may-call.ts'
import type { CallAnswer, ToolContext } from '../tools/tool-types.ts'
import { failCall } from './call-failure.ts'
import { refuseInChat } from './chat-mode.ts'
import type { GeneratedCall } from './model-answer.ts'
import { toolRegistry, unknownTool } from './tool-registry.ts'
import type { AgentLoopConfig, ApproveToolCall } from './types.ts'

export interface BegunCall {
  running: ToolCallState
  answer: Promise<CallAnswer>
  /** The text that the call has overwritten, if any. */
  replaced?: ReplacedText
}

export function prepareCalls(
  { tools, registry, refuseCall }: AgentLoopConfig,
  context: ToolContext,
  approve: ApproveToolCall,
) {
  const handlers = registry ?? toolRegistry
  const { bot } = context

  /** A tool that was offered may have been forbidden since, or be closed to strangers with this input. */
  const refuseOffered = (call: GeneratedCall): CallFailure | undefined => {
    if (!bot) return refuseInChat(call.name, context)
    return mayCall(call, { ...context, bot }) ? undefined : ending('notPermitted')
  }

  const refuse = (call: GeneratedCall): CallAnswer | undefined => {
    const { name, isCutOff, fault } = call
    if (isCutOff) return tellCutOff(handlers.get(name)?.whenCutOff)
    if (fault) return failCall('noJson', `${NO_JSON}: ${fault}. ${HOW_TO_WRITE}`)
    const isOffered = tools.some((tool) => tool.name === name)
    const refusal = refuseCall?.(name) ?? (isOffered ? refuseOffered(call) : undefined)
    if (refusal) return failCall(refusal.reason, refusal.error)
    return isOffered ? undefined : unknownTool(name, tools)
  }

  // A call that is refused anyway needs nobody's approval, and in a bot's chat there is nobody to give it.
  const needsApproval = (call: GeneratedCall) =>
    !refuse(call) && !bot && handlers.checkRequiresApproval(call.name, call.input, context)

  // Only a few sub-agents work at once. If a chat took all places, those of the bot's owner would wait behind it.
  const beginsTogether = (call: GeneratedCall) =>
    !bot && handlers.get(call.name)?.beginsTogether?.(call.input) === true && !needsApproval(call)

  /** Finds the folder in which the call works, which the user sees when he is asked about the call. */
  const findPlace = async ({ name, input }: GeneratedCall): Promise<ToolCallState['workingFolder']> => {
    const { sshConnectionId, workingFolder } = context
    const folder = (await handlers.get(name)?.findFolder?.(input, context)) ?? workingFolder
    // Without a working folder, commands on a server start in its home directory.
    const path = folder || (sshConnectionId && '~')
    return path ? { path, sshConnectionId } : undefined
  }

  return {
    needsApproval,

    findPlace,

    /** Takes the first call, with those right behind it that may run at the same time. */
    takeTogether([first, ...others]: GeneratedCall[]): GeneratedCall[] {
      if (!first) return []
      const end = others.findIndex((other) => !beginsTogether(other))
      return beginsTogether(first) ? [first, ...others.slice(0, end < 0 ? undefined : end)] : [first]
    },

    begin(call: GeneratedCall, running: ToolCallState): BegunCall {
      const refusal = refuse(call)
      if (refusal) return { running, answer: Promise.resolve(refusal) }
      const caller = { tools: tools.filter((tool) => !refuseCall?.(tool.name)), approve }
      const keepReplaced = (replaced: ReplacedText) => {
        begun.replaced = replaced
      }
      // Whichever tool wants to look there, the question names `Read`: one yes holds for all of them during the task.
      const askAboutPlace = async (path: string) => {
        const asked = { name: 'Read', input: { file_path: path }, requiresApproval: true } as const
        const question = { ...running, ...asked, status: 'pending_approval' } as const
        return approve({ ...question, workingFolder: await findPlace(call) }, context.signal)
      }
      const own = { ...context, caller, currentToolUseId: call.id, keepReplaced, askAboutPlace }
      const begun: BegunCall = { running, answer: handlers.execute(call.name, call.input, own) }
      return begun
    },
  }
}

const NO_JSON = 'This call was not run, because its input is no JSON'
const HOW_TO_WRITE =
  'Within a text, write \\n for a line break, \\" for a quotation mark and \\\\ for a backslash.'

const tellCutOff = (advice = 'Send it again, and a long input in several smaller calls.') =>
  failCall(
    'cutOff',
    `This call was not run, because the answer ended before its input was complete. ${advice}`,
  )
