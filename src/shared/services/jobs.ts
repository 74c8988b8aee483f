/** Agents that start by themselves at their time. The host knows the time, and the page carries the jobs out. */
import type { Done, Failed, OrFailed } from '../answers.ts'

export interface CronScheduler {
  addJob(args: NewCronJob): OrFailed<{ success: true; jobId: string; name: string } & Planned>
  updateJob(args: {
    jobId: string
    patch: CronJobPatch
  }): OrFailed<{ success: true; jobId: string } & Planned>
  /** Also removes the job's runs. `restoreJob` takes the answer, and everything is as it was. */
  removeJob(args: { jobId: string }): OrFailed<{ success: true; jobId: string; deleted: DeletedJob }>
  restoreJob(args: DeletedJob): Done | Failed
  setJobEnabled(args: {
    jobId: string
    enabled: boolean
  }): OrFailed<{ success: true; jobId: string; enabled: boolean } & Planned>
  /** Fails with the code "BUSY" when the job runs already, or when as many run as may be started by hand. */
  runJobNow(args: { jobId: string }): OrFailed<{ success: true; jobId: string }>
  /** Newest first. */
  listJobs(args?: { sessionId?: string }): OrFailed<CronJob[]>

  /**
   * Newest first, at most 200, and no more are kept of one job. With `__create` it lists nothing, and notes that the run
   * `runId` has begun.
   */
  listRuns(args?: {
    jobId?: string
    sessionId?: string
    limit?: number
    __create?: boolean
    runId?: string
  }): OrFailed<CronRun[]>
  /** What the agent of a run has written so far, which stays should the run be cut off. */
  keepOutput(args: { runId: string; output: string }): Done | Failed
  /** The run is over, and the job may run again. */
  markFinished(args: { jobId: string } & Partial<FinishedRun>): Done
  /**
   * From now on the page carries out the jobs that fire. `running` names those that it is carrying out already; other runs
   * that were under way ended with an earlier page. Answers the results that nobody has seen yet, the oldest first.
   */
  takeOver(args: { running: string[] }): { results: PendingResult[] }
  /**
   * Notes what became of a result. A job that had only this run is deleted once its result has arrived, but stays when a
   * notice showed it, since the run then holds the only copy. A job whose chat takes no results any more is switched off.
   */
  noteResult(args: NotedResult): Done | Failed
  /** All that the agent of a run has written and done. */
  readOutput(args: { runId: string }): OrFailed<{ output: string; steps: JobStep[] }>
  /** Answers on which days each job is due. `days` holds the beginning of each day, and the end of the last one. */
  listDueDays(args: { days: number[] }): OrFailed<{ due: Record<string, number[]> }>
}

export interface CronEvents {
  jobFired: CronFiredEvent
  jobRemoved: { jobId: string; reason: 'delete_after_run' }
}

export interface CronSchedule {
  kind: 'at' | 'every' | 'cron'
  /** Milliseconds since the epoch, or a date and time as text. */
  at?: number | string
  /** Milliseconds. */
  every?: number
  expr?: string
  /** The IANA name of the time zone in which `expr` is read. */
  tz?: string
}

/** When the job is due next; undefined once the time of a one-time job has passed. */
interface Planned {
  nextAt?: number | undefined
}

export type DeliveryMode = 'desktop' | 'session' | 'none'

interface JobTask {
  name: string
  prompt: string
  /** The agent that carries it out; without one, "CronAgent". */
  agentId?: string
  model?: string
  workingFolder?: string
  deliveryMode?: DeliveryMode
  /** The conversation that gets the result. */
  deliveryTarget?: string
  /** How many rounds its agent may take. */
  maxIterations?: number
}

/** What a job belongs to: the conversation in which it was made, or else the bot. */
export interface JobMaker {
  sessionId?: string
  pluginId?: string
  /** The chat of that bot, which gets the result. */
  pluginChatId?: string
  /** Who has asked for it there, where the platform says that. */
  pluginSenderId?: string | undefined
  /** "chat" are the people of that chat: their jobs may do no more than they may themselves. */
  madeBy: 'owner' | 'chat'
}

export interface NewCronJob extends JobTask, JobMaker {
  schedule: CronSchedule
  /** By default, a job that has only one run is deleted after it. */
  deleteAfterRun?: boolean
}

/** An absent field stays as it is, and null clears it. */
export type CronJobPatch = {
  [Name in keyof JobTask]?: JobTask[Name] | null
} & { schedule?: CronSchedule; enabled?: boolean; deleteAfterRun?: boolean }

export interface CronJob extends JobTask, JobMaker, Planned {
  id: string
  schedule: { kind: CronSchedule['kind']; at?: number; every?: number; expr?: string; tz?: string }
  enabled: boolean
  deleteAfterRun: boolean
  lastFiredAt?: number
  fireCount: number
  createdAt: number
  updatedAt: number
  /** It has a time to come. */
  scheduled: boolean
  executing: boolean
  lastStatus?: CronRun['status'] | undefined
  /** Its latest time passed while the application was closed. */
  missedAt?: number | undefined
}

export interface CronFiredEvent extends JobTask, JobMaker {
  jobId: string
  /** It is the job's only run, or was begun by hand. */
  isAwaited: boolean
}

export interface CronRun {
  id: string
  jobId: string
  startedAt: number
  /** May be missing when the run was cut off. */
  finishedAt?: number
  status: 'running' | 'success' | 'error' | 'aborted'
  toolCallCount: number
  /** The end of what its agent has written, or the notice that it has given. */
  outputSummary?: string
  /** A successful run may have something to say here, too. */
  error?: string
  /** The folder in which its agent has worked. */
  workingFolder?: string | undefined
  /** No other run of the job was to come. */
  isLast?: boolean
}

type FinishedRun = Omit<CronRun, 'id' | 'jobId'> & {
  runId: string
  output?: string
  steps?: JobStep[]
  result?: CronResult | undefined
  notice?: JobNotice | undefined
}

/** A line of what the agent of a run has done. */
export interface JobStep {
  timestamp: number
  type: 'start' | 'tool_call' | 'tool_result' | 'error' | 'end'
  content: string
}

/** The notice with which its agent has told the user what came of a run. */
export interface JobNotice {
  title: string
  body: string
  type: string
}

/**
 * Where the result of a run is: "waiting" on its way to a conversation or a chat, "unread" in a notice that nobody has
 * closed.
 */
export type CronResult = 'waiting' | 'unread'

/**
 * What became of the result of a run: it is in its conversation or chat, the chat did not take it, it stands in a notice, or
 * that was closed. A closed notice has no `runId` when it told the results of several runs.
 */
export type NotedResult =
  | { jobId: string; runId: string; what: 'arrived' | 'lost' | 'shown' }
  | { jobId: string; runId?: string; what: 'closed' }

export interface PendingResult {
  job: CronFiredEvent
  run: CronRun
  output: string
  notice?: JobNotice | undefined
  result: CronResult
}

export interface DeletedJob {
  job: CronJob
  runs: CronRun[]
}

/** Stored as the error of a run that ended with the page or the host; the page says it in the user's language. */
export const CUT_OFF = 'The application was closed or reloaded during this run.'
/** The same for the only run of a job that was due while the application was closed. */
export const MISSED = 'The application was closed when this run was due.'
