/** Agents make and change scheduled jobs, which the host keeps. From a bot's chat, only those that were made there. */
import type { CronJob, CronJobPatch, CronSchedule, JobMaker } from '#shared/services/jobs.ts'
import { failure, orThrow } from '../../base/ipc/or-failed.ts'
import { nameBot } from '../../stores/bot-store.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import { useCronStore } from '../../stores/job-store.ts'
import { useUIStore } from '../../stores/ui-store.ts'
import type { ToolRegistry } from '../agent/tool-registry.ts'
import { withoutOwnTags } from '../bots/outside-text.ts'
import { removeJob, tellRemoved } from '../jobs/remove-job.ts'
import { askAboutEach } from './ask-about-each.ts'
import { text } from './define-tool.ts'
import { given, readChannel, readDeliveryMode, readFolder, required, TASK_FIELDS } from './job-input.ts'
import { comesWithin, ONCE_AN_HOUR, ownTimeZone, readWishedSchedule } from './job-schedule.ts'
import type { CallingBot, ToolContext, ToolHandler } from './tool-types.ts'

export function registerJobTools(registry: ToolRegistry): void {
  for (const handler of [cronAddHandler, cronUpdateHandler, cronRemoveHandler, cronListHandler])
    registry.register(handler)
}

/** How many jobs a chat may have: anybody there can make them, and the bot's owner pays for it. */
const MOST_IN_CHAT = 20
/** How many of these jobs may run more than once a day without an end. */
const MOST_OFTEN = 5

const JOB_ID = text('The job ID (e.g. "cron-abc12345")')

const cronAddHandler: ToolHandler = {
  forStrangers: 'always',
  describeForChat: () => `${cronAddHandler.definition.description}

${ONCE_AN_HOUR} It has at most ${MOST_OFTEN} jobs that come more than once a day, and ${MOST_IN_CHAT} in all. Say so to whoever wants more.

The result of each run is told in the chat. For somebody who wants to hear of it only when there is news, take the deliveryMode "none", and say in the prompt when to call PluginSendMessage, with which plugin_id and chat_id: then the chat reads that, and of every 24th run what came of it.`,
  definition: {
    name: 'CronAdd',
    description: `Schedule a background Agent task. Three schedule kinds:
1. "at": one-shot. Runs once and is then deleted. For phrases such as "10 minutes later" give a relative offset: "+1m", "+10m", "+2h", "+30s", "+1d" (units: s, m, h, d). You know today's date but not the current time, so use a local date and time ("2026-12-31T09:00") only when the user names a time of day.
2. "every": repeats at a fixed interval in milliseconds. Every 30 minutes is 1800000, every hour 3600000.
3. "cron": repeats by a 5-field expression in the time zone of the user's machine: "0 9 * * *" (daily at 9), "*/15 * * * *" (every 15 minutes), "0 18 * * 1-5" (weekdays at 18:00).

IMPORTANT: For requests of the form "in X minutes/hours" always use "at" with a relative offset such as "+10m".

Delivery: By default CronAgent notifies the user on the desktop. With deliveryMode "session" the result also appears in this conversation.

Jobs run only while Zenthari is open. One that was missed is shown as missed, not made up for: say so when it matters. The agent also has your skills; name the one that it should load. Once it has read a chat or a table of a bot, it runs no command, changes no table and sends no message but its result, which goes to pluginChatId.`,
    inputSchema: {
      type: 'object',
      properties: {
        ...TASK_FIELDS,
        pluginId: text(
          'Optional messaging plugin ID to deliver the results through (e.g. cron reminders to WhatsApp).',
        ),
        pluginChatId: text('Chat/channel ID for the messaging plugin. Required when pluginId is provided.'),
      },
      required: ['name', 'schedule', 'prompt'],
    },
  },
  requiresApproval: askAboutEach,

  async execute(input, context) {
    const { sessionId, bot, sshConnectionId, ipc } = context
    const [name, prompt] = [required(input, 'name'), required(input, 'prompt')]
    const schedule = readWishedSchedule(input.schedule, bot !== undefined)
    await checkNumber(context, schedule)
    const { jobId, nextAt } = orThrow(
      await ipc.invoke('CronScheduler.addJob', {
        ...{ name, prompt, sessionId, schedule: { ...schedule, tz: schedule.tz || ownTimeZone() } },
        agentId: given(input.agentId),
        // In a chat, people may choose no model, since the bot's owner pays for it.
        model: bot ? undefined : given(input.model),
        madeBy: bot ? 'chat' : 'owner',
        workingFolder: readFolder(input.workingFolder, context),
        deliveryMode: readDeliveryMode(input.deliveryMode),
        deliveryTarget: (!bot && given(input.deliveryTarget)) || sessionId,
        deleteAfterRun: input.deleteAfterRun as boolean | undefined,
        maxIterations: input.maxIterations as number | undefined,
        // A job that is made in a chat always brings its results there: the model cannot choose another bot.
        ...(bot
          ? { pluginId: bot.id, pluginChatId: bot.chatId, pluginSenderId: bot.senderId }
          : readChannel(input)),
      }),
    )
    void useCronStore.getState().loadJobs()
    // The panel with the jobs opens only for the conversation on screen, and never for people of a chat: it would cover the
    // user's work.
    if (!bot && sessionId === useChatStore.getState().activeSessionId) {
      useUIStore.getState().setRightPanelTab('cron')
      useUIStore.getState().setRightPanelOpen(true)
    }
    const { kind } = schedule
    const message = `Job "${name}" created (id=${jobId}, kind=${kind}).`
    const place = sshConnectionId && { note: "It runs on the user's own machine, not on this server." }
    return JSON.stringify({
      success: true,
      jobId,
      name,
      scheduleKind: kind,
      message,
      ...tellNext(nextAt),
      ...place,
    })
  },
}

const comesOften = ({ schedule }: { schedule: CronSchedule }) => comesWithin('day', schedule)

/**
 * Fails when the chat, or the person who asks, has as many jobs as allowed. A person's jobs count in all chats of the bot.
 */
async function checkNumber(context: ToolContext, schedule: CronSchedule, changedId?: string): Promise<void> {
  const { bot } = context
  if (!bot) return
  const isHis = ({ pluginSenderId }: CronJob) =>
    pluginSenderId !== undefined && pluginSenderId === bot.senderId
  const jobs = (await listOfBot(bot, context)).filter(
    (job) => job.id !== changedId && (job.pluginChatId === bot.chatId || isHis(job)),
  )
  const tooMany = (most: string) =>
    new Error(`This chat, or this person in all chats, has ${most} already. Remove one of them first.`)
  if (!changedId && jobs.length >= MOST_IN_CHAT) throw tooMany(`${MOST_IN_CHAT} jobs`)
  if (comesOften({ schedule }) && jobs.filter(comesOften).length >= MOST_OFTEN)
    throw tooMany(`${MOST_OFTEN} jobs that come more than once a day`)
}

const PATCH_FIELDS = { ...TASK_FIELDS, enabled: { type: 'boolean' } }

const cronUpdateHandler: ToolHandler = {
  forStrangers: 'always',
  definition: {
    name: 'CronUpdate',
    description: 'Update an existing cron job. Provide the jobId and a patch object with fields to change.',
    inputSchema: {
      type: 'object',
      properties: {
        jobId: JOB_ID,
        patch: {
          type: 'object',
          description:
            'Fields to update. Any subset of: name, schedule, prompt, agentId, model, workingFolder, deliveryMode, deliveryTarget, enabled, deleteAfterRun, maxIterations.',
          properties: PATCH_FIELDS,
        },
      },
      required: ['jobId', 'patch'],
    },
  },
  requiresApproval: askAboutEach,

  async execute(input, context) {
    const jobId = required(input, 'jobId')
    const job = await findOwn(jobId, context)
    const patch = { ...(input.patch as CronJobPatch | undefined) }
    // An unknown field fails, since it would change nothing while the result said "success".
    const unknown = Object.keys(patch).find((name) => !(name in PATCH_FIELDS))
    if (unknown) throw new Error(`A job has no "${unknown}". When it runs is all in "schedule".`)
    readDeliveryMode(patch.deliveryMode)
    if (patch.schedule) patch.schedule = readWishedSchedule(patch.schedule, context.bot !== undefined)
    if (patch.schedule && !comesOften(job)) await checkNumber(context, patch.schedule, jobId)
    if (patch.workingFolder) patch.workingFolder = readFolder(patch.workingFolder, context) ?? null
    // From a chat, nobody writes into other conversations or chooses the model.
    if (context.bot) for (const name of ['deliveryTarget', 'model'] as const) delete patch[name]
    const { nextAt } = orThrow(await context.ipc.invoke('CronScheduler.updateJob', { jobId, patch }))
    void useCronStore.getState().loadJobs()
    const isPaused = nextAt === undefined && !(patch.enabled ?? job.enabled)
    return JSON.stringify({
      ...{ success: true, jobId, message: `Job ${jobId} updated.`, ...tellNext(nextAt) },
      ...(isPaused && { note: 'It is paused: it runs at no time before it gets "enabled": true.' }),
    })
  },
}

const cronRemoveHandler: ToolHandler = {
  forStrangers: 'always',
  definition: {
    name: 'CronRemove',
    description: 'Remove and delete a scheduled cron job by its ID.',
    inputSchema: { type: 'object', properties: { jobId: JOB_ID }, required: ['jobId'] },
  },

  async execute(input, context) {
    const jobId = required(input, 'jobId')
    await findOwn(jobId, context)
    const byItself = context.jobId === jobId
    const { deleted } = orThrow(await removeJob(jobId, byItself))
    if (!byItself && !context.bot) tellRemoved(deleted)
    const { name, schedule, prompt, agentId, model, workingFolder, deliveryMode, deliveryTarget } =
      deleted.job
    // The result has all that it takes to make the job again, since the user was not asked about its removal.
    const task = { name, schedule, prompt, agentId, model, workingFolder }
    const removed = { ...task, deliveryMode, deliveryTarget, ...tellMaker(deleted.job, context) }
    return JSON.stringify({ success: true, jobId, message: `Job ${jobId} removed.`, removed })
  },
}

const LISTED_PROMPT = 100

const cronListHandler: ToolHandler = {
  forStrangers: 'always',
  definition: {
    name: 'CronList',
    description:
      'List all cron jobs with their schedule, status, and execution history. With a jobId, gives all of that one job, its whole prompt included: read it before you change a prompt. What people in a chat of a bot have planned has its name and prompt only there.',
    inputSchema: { type: 'object', properties: { jobId: JOB_ID } },
  },

  async execute(input, context) {
    const jobId = given(input.jobId)
    if (jobId) {
      const { nextAt, ...job } = await findOwn(jobId, context)
      return withoutOwnTags(JSON.stringify({ ...job, ...tellMaker(job, context), ...tellNext(nextAt) }))
    }
    const jobs = await listOwn(context)
    if (!jobs.length) return JSON.stringify({ total: 0, jobs: [], message: 'No cron jobs scheduled.' })
    const listed = jobs.map(({ id, name, schedule, prompt, agentId, ...job }) => ({
      ...{ id, ...nameMaker(job, context), schedule },
      // Plans of people in a chat are left out: once an agent has read them, auto-approve and earlier approvals do not
      // count.
      ...((context.bot || job.madeBy !== 'chat') && {
        name,
        prompt: prompt.slice(0, LISTED_PROMPT),
        agentId,
      }),
      ...{
        enabled: job.enabled,
        scheduled: job.scheduled,
        executing: job.executing,
        fireCount: job.fireCount,
      },
      ...tellNext(job.nextAt),
      lastFiredAt: job.lastFiredAt ? new Date(job.lastFiredAt).toISOString() : null,
    }))
    return withoutOwnTags(JSON.stringify({ total: jobs.length, jobs: listed }))
  },
}

/** People in a bot's chat see the jobs that any of them has made there, but none of other chats or of the bot's owner. */
async function listOwn(context: ToolContext): Promise<CronJob[]> {
  const { bot, ipc } = context
  if (!bot) return orThrow(await ipc.invoke('CronScheduler.listJobs', {}))
  // The jobs are found by their chat, since the conversation in which they were made may have been deleted.
  return (await listOfBot(bot, context)).filter(({ pluginChatId }) => pluginChatId === bot.chatId)
}

async function listOfBot({ id }: CallingBot, { ipc }: ToolContext): Promise<CronJob[]> {
  const jobs = orThrow(await ipc.invoke('CronScheduler.listJobs', {}))
  return jobs.filter((job) => job.madeBy === 'chat' && job.pluginId === id)
}

async function findOwn(jobId: string, context: ToolContext): Promise<CronJob> {
  const job = (await listOwn(context)).find(({ id }) => id === jobId)
  if (!job) throw failure('noJob', `Job "${jobId}" not found`)
  return job
}

/** Jobs of people in a chat stand in their words, which are no wish of the user: whoever reads them has read a chat. */
function tellMaker(job: JobMaker, context: ToolContext): { madeBy?: string } {
  if (!context.bot && job.madeBy === 'chat') context.noteChat?.()
  return nameMaker(job, context)
}

/** In a chat no maker is named, since only jobs that its own people have made are listed there. */
function nameMaker(job: JobMaker, { bot }: ToolContext): { madeBy?: string } {
  if (bot) return {}
  if (job.madeBy !== 'chat') return { madeBy: 'the user' }
  return { madeBy: `people in a chat of the bot "${nameBot(job.pluginId)}"` }
}

/** The time as the user's clock will show it, so that a wrong hour is noticed at once. */
function tellNext(nextAt: number | undefined): { next?: string } {
  return nextAt === undefined ? {} : { next: `${new Date(nextAt)}` }
}
