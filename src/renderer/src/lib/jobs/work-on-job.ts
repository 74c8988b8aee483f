/** Has an agent work on a job, with the model, the tools and the rights that the job gives it. */
import type { AgentInfo } from '#shared/services/agents.ts'
import type { CronFiredEvent, CronRun } from '#shared/services/jobs.ts'
import { unlessAborted } from '#shared/unless-aborted.ts'
import type { ProviderConfig, ToolDefinition } from '../../base/api/provider.ts'
import { ipcClient } from '../../base/ipc/ipc-client.ts'
import { texts } from '../../locales/texts.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import { ConcurrencyLimiter } from '../agent/concurrency-limiter.ts'
import { EmptyAnswerError, explainFailure, nameFailure } from '../agent/explain-failure.ts'
import { describeUserNotes } from '../agent/prompt/user-notes.ts'
import { answersChat, type Work } from '../agent/side.ts'
import { toolRegistry } from '../agent/tool-registry.ts'
import type { AgentEvent, ApproveToolCall } from '../agent/types.ts'
import { usageOf } from '../agent/usage.ts'
import { workUnseen } from '../agent/work-unseen.ts'
import { describeVisitorTask } from '../bots/describe-visitors.ts'
import { selectBotTools } from '../bots/offered-tools.ts'
import { nameSkills } from '../tools/skill-tool.ts'
import type { CallerContext, ToolContext } from '../tools/tool-types.ts'
import { addLogLine, followRun } from './follow-run.ts'
import { describeJob } from './job-message.ts'
import { chooseJobModel } from './job-model.ts'
import { channelOf, findMaker, findRights } from './maker.ts'

const DEFAULT_AGENT = 'CronAgent'

/** Stands in for the default agent when its file is missing. */
const FALLBACK_CRON_AGENT: AgentInfo = {
  name: DEFAULT_AGENT,
  description: '',
  allowedTools: ['Read', 'Write', 'Edit', 'Glob', 'Grep', 'Bash', 'Notify'],
  maxIterations: 15,
  systemPrompt:
    'You are CronAgent, a scheduled task assistant. You execute tasks autonomously on a timer. Be concise and action-oriented. Complete the task, then deliver results as instructed.',
}

const LONGEST_SIGN_IN_MS = 60_000

type Outcome = Pick<CronRun, 'status' | 'error' | 'toolCallCount' | 'workingFolder'> & {
  output: string
  /** Why the job has failed, in the application's words alone. */
  reason?: string | undefined
  /** Says that the agent was stopped before it had finished. */
  cutOff?: string | undefined
}

/**
 * By bot and person: limits how many jobs that somebody has planned in a bot's chats work at once. Twenty may be due in the
 * same minute, and others want something of the same model.
 */
const places = new Map<string, ConcurrencyLimiter>()
const MOST_AT_ONCE = 3
/** How much one run of a chat's job may read. People of a chat can have the longest files written and read. */
const MOST_TOKENS = 500_000

/** Fails with the reason when it cannot begin. */
export function workOnJob(...given: Parameters<typeof work>): Promise<Outcome> {
  const [job, , signal] = given
  if (job.madeBy !== 'chat') return work(...given)
  const planner = `${job.pluginId} ${job.pluginSenderId || job.pluginChatId}`
  const limiter = places.get(planner) ?? new ConcurrencyLimiter(MOST_AT_ONCE)
  places.set(planner, limiter)
  return limiter.run(() => work(...given), signal)
}

async function work(
  job: CronFiredEvent,
  runId: string,
  signal: AbortSignal,
  sharedState: ToolContext['sharedState'],
): Promise<Outcome> {
  const { jobId } = job
  const maker = await findMaker(job)
  const channel = channelOf(job)
  const { limits, context } = findRights(maker)
  // Agents that the user has written are not for the people of a bot's chat.
  const agentId = (!context.bot && job.agentId) || DEFAULT_AGENT
  const agent = await findAgent(agentId)
  const provider = await withoutUser(
    chooseJobModel(context.bot ? undefined : job.model, maker?.session, agent),
    signal,
  )
  await toolRegistry.whenComplete()
  await nameSkills(toolRegistry)
  await noteBeginning(jobId, runId)

  const place = { ...placeOf(job, maker), ...context }
  // The folder of a chat may be missing until its next message.
  if (context.bot && place.workingFolder)
    await ipcClient.invoke('FsService.makeDir', { path: place.workingFolder })
  addLogLine(jobId, 'start', job.name || job.prompt)
  const follow = followRun(jobId, (error) => explainFailure(error, provider))
  const { approve, refused, ...reading } = answerForUser(job)
  const keep = keepOutput(runId)
  const maxIterations = leastOf(limits.maxIterations, job.maxIterations || agent.maxIterations)
  let cause: unknown
  let tokens = 0
  let isOver = false
  const { reason, output, error, iterations, toolCalls } = await workUnseen({
    messages: [await describeJob({ ...job, maxIterations }, agentId, place.workingFolder, channel)],
    config: {
      ...limits,
      provider: { ...provider, systemPrompt: await instruct(provider, place) },
      signal,
      tools: selectTools(agent, job, maker),
      maxIterations,
      isOver() {
        isOver = context.bot !== undefined && tokens > MOST_TOKENS
        return isOver
      },
    },
    context: {
      ...place,
      ...{ signal, ipc: ipcClient, callerAgent: agentId, jobId, sharedState, deliversTo: channel },
      ...reading,
    },
    approve,
    hear(event) {
      follow(event)
      keep(event)
      tokens += usageOf(event)?.inputTokens ?? 0
      if (event.type === 'error') cause = event.error
    },
  })
  // The model has written no answer, and at most thoughts.
  const isEmpty = reason === 'completed' && !output && !toolCalls.length
  if (isEmpty) cause = new EmptyAnswerError()
  const failure = isEmpty ? explainFailure(cause, provider) : error
  const status = reason === 'aborted' ? 'aborted' : failure === undefined ? 'success' : 'error'
  const isCutOff = isOver || reason === 'max_iterations'
  const cutOff = isCutOff ? texts.t('run.cutOff', { ns: 'jobs', count: iterations }) : undefined
  const remark = [
    failure ?? cutOff,
    refused.size > 0 && texts.t('run.unattended', { ns: 'jobs', tools: [...refused].join(', ') }),
  ]
    .filter(Boolean)
    .join('\n\n')
  addLogLine(
    jobId,
    status === 'error' ? 'error' : 'end',
    remark || texts.t(`status.${status}`, { ns: 'jobs' }),
  )
  const { workingFolder } = place
  return {
    ...{ status, toolCallCount: toolCalls.length, output, workingFolder },
    ...(remark && { error: remark }),
    reason: nameFailure(cause, provider),
    cutOff,
  }
}

/**
 * Answers for the user, who is not there to be asked. All is allowed that the user had in mind when making the job. But once
 * the agent has read what strangers have written, it may want what they want: then nothing runs that the user would be asked
 * about at the desk, but for the message that brings the result. What the people of a bot's chat may not have called is
 * refused as it begins.
 */
function answerForUser(job: CronFiredEvent) {
  const { deliveryMode, deliveryTarget, sessionId } = job
  const refused = new Set<string>()
  let hasReadChat = false
  const approve: ApproveToolCall = async ({ name, input }) => {
    const { plugin_id: pluginId, chat_id: chatId } = input
    const isResult =
      name === 'PluginSendMessage' && pluginId === job.pluginId && String(chatId) === job.pluginChatId
    if (hasReadChat && !isResult) refused.add(name)
    return !hasReadChat || isResult
  }
  const noteChat = () => {
    hasReadChat = true
    // The agent of the conversation that gets the result will read there what strangers have written.
    const target = deliveryMode === 'session' && (deliveryTarget ?? sessionId)
    if (target) useChatStore.getState().noteChat(target)
  }
  return { approve, refused, noteChat, holdsChat: () => hasReadChat }
}

/** A job that somebody in a chat has planned is done by the rules of the chat, any other by those of the user. */
async function instruct(
  { systemPrompt = '' }: ProviderConfig,
  { bot, ...place }: Partial<ToolContext>,
): Promise<string> {
  const rules = bot
    ? [describeVisitorTask({ ...place, bot } as CallerContext)]
    : await describeUserNotes(place.workingFolder)
  return [systemPrompt, ...rules].join('\n\n')
}

/** Gives up after a minute: the storage of the keys may be locked, with nobody there to open it. */
async function withoutUser<Value>(value: Promise<Value>, signal: AbortSignal): Promise<Value> {
  const isOver = AbortSignal.any([signal, AbortSignal.timeout(LONGEST_SIGN_IN_MS)])
  const found = await unlessAborted(value, isOver)
  if (found === undefined) throw new Error(texts.t('run.noKeys', { ns: 'jobs' }))
  return found
}

async function findAgent(name: string): Promise<AgentInfo> {
  for (const wanted of new Set([name, DEFAULT_AGENT])) {
    const agent = await ipcClient.invoke('AgentCatalog.loadAgent', { name: wanted })
    if (agent.error === undefined) return agent
    console.warn(`[CronAgent] ${agent.error}`)
  }
  return FALLBACK_CRON_AGENT
}

/** Adds the run to the history. If that fails, such as on a full disk, the agent works all the same. */
async function noteBeginning(jobId: string, runId: string): Promise<void> {
  await ipcClient
    .invoke('CronScheduler.listRuns', { __create: true, jobId, runId })
    .catch((error) => console.error('[CronAgent] The beginning of a run could not be stored:', error))
}

/**
 * Stores what the agent has written after each round, so that it is still there if the machine goes down during the work.
 */
function keepOutput(runId: string): (event: AgentEvent) => void {
  let output = ''
  let kept = ''
  return (event) => {
    if (event.type === 'text_delta') output += event.text
    // The next attempt writes the text again.
    else if (event.type === 'attempt_failed') output = kept
    else if (event.type === 'message_end' && output !== kept) {
      kept = output
      ipcClient
        .invoke('CronScheduler.keepOutput', { runId, output })
        .catch((error) => console.warn('[CronAgent] A text is not stored before the end of its run:', error))
    }
  }
}

function selectTools(
  { allowedTools }: AgentInfo,
  { deliveryMode }: CronFiredEvent,
  maker: Work | undefined,
): ToolDefinition[] {
  const names = new Set([...allowedTools, 'Skill', 'Notify'])
  if (deliveryMode === 'none') names.delete('Notify')
  return selectBotTools(toolRegistry.getDefinitions(), maker).filter(({ name }) => {
    const { ofBots, needsUser } = toolRegistry.get(name) ?? {}
    return (ofBots || names.has(name)) && !needsUser
  })
}

/**
 * A job always works on this machine, where the folder of a conversation on a server would be another one. A chat's job does
 * not get the folder or conversation that it names, since people of the chat could reach any of them like this.
 */
function placeOf(
  { workingFolder, deliveryTarget }: CronFiredEvent,
  maker: Work | undefined,
): Pick<ToolContext, 'sessionId' | 'workingFolder'> {
  // A chat's job gets its folder from `findRights`.
  if (maker && answersChat(maker)) return { sessionId: maker.session.id }
  const own = maker?.session.sshConnectionId ? undefined : maker?.session.workingFolder
  return { sessionId: deliveryTarget, workingFolder: workingFolder ?? own }
}

/** None, 0 and what models write for "as many as it takes", such as -1, mean no limit. */
function leastOf(...limits: (number | undefined)[]): number {
  const given = limits.filter((limit) => limit !== undefined && limit > 0)
  return given.length ? Math.min(...(given as number[])) : 0
}
