import { flag, json, type RecordOf, toColumns, toRecord } from '#shared/columns.ts'
import {
  type CronJob,
  type CronResult,
  type CronRun,
  CUT_OFF,
  type JobNotice,
  type JobStep,
  MISSED,
  type NotedResult,
} from '#shared/services/jobs.ts'
import { fitFields } from '../fit-fields.ts'
import { findAll, findOne, insert, run, update } from './query.ts'

interface JobRow {
  id: string
  name: string
  schedule_kind: CronJob['schedule']['kind']
  schedule_at: number | null
  schedule_every: number | null
  schedule_expr: string | null
  schedule_tz: string | null
  prompt: string
  agent_id: string | null
  model: string | null
  working_folder: string | null
  session_id: string | null
  delivery_mode: CronJob['deliveryMode'] | null
  delivery_target: string | null
  enabled: number
  delete_after_run: number
  max_iterations: number | null
  last_fired_at: number | null
  fire_count: number
  created_at: number
  updated_at: number
  plugin_id: string | null
  plugin_chat_id: string | null
  plugin_sender_id: string | null
  made_by: CronJob['madeBy']
}

const jobColumns = {
  id: 'id',
  name: 'name',
  kind: 'schedule_kind',
  at: 'schedule_at',
  every: 'schedule_every',
  expr: 'schedule_expr',
  tz: 'schedule_tz',
  prompt: 'prompt',
  agentId: 'agent_id',
  model: 'model',
  workingFolder: 'working_folder',
  sessionId: 'session_id',
  deliveryMode: 'delivery_mode',
  deliveryTarget: 'delivery_target',
  enabled: flag('enabled'),
  deleteAfterRun: flag('delete_after_run'),
  maxIterations: 'max_iterations',
  lastFiredAt: 'last_fired_at',
  fireCount: 'fire_count',
  createdAt: 'created_at',
  updatedAt: 'updated_at',
  pluginId: 'plugin_id',
  pluginChatId: 'plugin_chat_id',
  pluginSenderId: 'plugin_sender_id',
  madeBy: 'made_by',
} as const

const runColumns = {
  id: 'id',
  jobId: 'job_id',
  startedAt: 'started_at',
  finishedAt: 'finished_at',
  status: 'status',
  toolCallCount: 'tool_call_count',
  outputSummary: 'output_summary',
  error: 'error',
  workingFolder: 'working_folder',
  isLast: flag('is_last'),
} as const

const LISTED = Object.values(runColumns).map((entry) => (typeof entry === 'string' ? entry : entry.column))

/** The columns of a whole run, with texts that are too long for a list. */
const resultColumns = {
  ...runColumns,
  output: 'output',
  result: 'result',
  notice: json<JobNotice>()('notice'),
  steps: json<JobStep[]>()('steps'),
} as const

/** A run with all that came of it. */
export interface StoredRun extends CronRun {
  output?: string
  result?: CronResult | undefined
  notice?: JobNotice | undefined
  steps?: JobStep[]
}

/** A job as it is stored, with its schedule in columns of its own. */
export type StoredJob = RecordOf<JobRow, typeof jobColumns>
export type JobChange = { [Name in keyof StoredJob]?: StoredJob[Name] | null }

/** The fields that every job has, with what stands in for those that are damaged. */
const EMPTY: StoredJob = {
  id: '',
  name: '',
  kind: 'at',
  prompt: '',
  enabled: false,
  deleteAfterRun: false,
  fireCount: 0,
  createdAt: 0,
  updatedAt: 0,
  madeBy: 'chat',
}

/** A job that a damaged file or another program has left broken is listed, so that its owner can mend or delete it. */
function toJob(row: JobRow): StoredJob {
  const job: StoredJob = { ...EMPTY, ...fitFields(toRecord(jobColumns, row), EMPTY) }
  return ['at', 'every', 'cron'].includes(job.kind) ? job : { ...job, kind: 'at', at: 0 }
}

export function listJobs(sessionId?: string): StoredJob[] {
  const ofSession = sessionId === undefined ? '' : 'WHERE session_id = ?'
  const values = sessionId === undefined ? [] : [sessionId]
  return findAll<JobRow>(
    `SELECT * FROM cron_jobs ${ofSession} ORDER BY created_at DESC, rowid DESC`,
    ...values,
  ).map(toJob)
}

export function findJob(id: string): StoredJob | undefined {
  const row = findOne<JobRow>('SELECT * FROM cron_jobs WHERE id = ?', id)
  return row ? toJob(row) : undefined
}

/** One-time jobs that have run and have no result that still waits for the user, the latest first. */
export function listOverJobs(): string[] {
  const over = "schedule_kind = 'at' AND delete_after_run = 1 AND enabled = 0"
  const rows = findAll<{ id: string }>(
    `SELECT id FROM cron_jobs WHERE ${over}
      AND EXISTS (SELECT 1 FROM cron_runs WHERE job_id = cron_jobs.id AND is_last = 1 AND started_at >= schedule_at)
      AND NOT EXISTS (SELECT 1 FROM cron_runs WHERE job_id = cron_jobs.id AND result IS NOT NULL)
      ORDER BY schedule_at DESC`,
  )
  return rows.map(({ id }) => id)
}

export function insertJob(job: StoredJob): void {
  insert('cron_jobs', toColumns(jobColumns, job))
}

export function updateJob(id: string, change: JobChange): void {
  update('cron_jobs', id, toColumns(jobColumns, change))
}

/** The job's runs go with it. */
export function deleteJob(id: string): void {
  run('DELETE FROM cron_jobs WHERE id = ?', id)
}

export function countFire(id: string, firedAt: number): void {
  run('UPDATE cron_jobs SET last_fired_at = ?, fire_count = fire_count + 1 WHERE id = ?', firedAt, id)
}

/** The job's runs with their whole texts, in the order in which they were stored: `putRun` deletes the first ones. */
export function listWholeRuns(jobId: string): StoredRun[] {
  const rows = findAll<object>('SELECT * FROM cron_runs WHERE job_id = ? ORDER BY rowid', jobId)
  return rows.map((row) => toRecord(resultColumns, row) as StoredRun)
}

export function listRuns(limit: number, jobId?: string, sessionId?: string): CronRun[] {
  const conditions = [
    ...(jobId === undefined ? [] : ['job_id = ?']),
    ...(sessionId === undefined ? [] : ['job_id IN (SELECT id FROM cron_jobs WHERE session_id = ?)']),
  ]
  const where = conditions.length ? `WHERE ${conditions.join(' AND ')}` : ''
  const values = [jobId, sessionId].filter((value) => value !== undefined)
  const rows = findAll<object>(
    `SELECT ${LISTED} FROM cron_runs ${where} ORDER BY started_at DESC LIMIT ?`,
    ...values,
    limit,
  )
  return rows.map((row) => toRecord(runColumns, row) as CronRun)
}

/** How the job's latest run has ended. Missed ones do not count, as they have never begun. */
export function findLastStatus(jobId: string): CronRun['status'] | undefined {
  const latest = 'WHERE job_id = ? AND error IS NOT ? ORDER BY started_at DESC LIMIT 1'
  return findOne<Pick<CronRun, 'status'>>(`SELECT status FROM cron_runs ${latest}`, jobId, MISSED)?.status
}

/**
 * How many runs of each job are kept. Nobody is shown older ones, and a job that runs every five minutes would add a hundred
 * thousand of them, with their texts, in a year.
 */
export const MOST_RUNS = 200

/** Replaces the row with which the run began. A run whose job is gone cannot be stored. */
export function putRun(record: StoredRun): void {
  run('DELETE FROM cron_runs WHERE id = ?', record.id)
  insert('cron_runs', toColumns(resultColumns, record))
  // The oldest run is not told by its time: after a clock that was ahead, each new run would be the oldest.
  const oldest = 'SELECT rowid FROM cron_runs WHERE job_id = ? ORDER BY rowid DESC LIMIT 1 OFFSET ?'
  run(
    `DELETE FROM cron_runs WHERE job_id = ? AND rowid < (${oldest})`,
    ...[record.jobId, record.jobId, MOST_RUNS - 1],
  )
}

export function findRun(id: string): StoredRun | undefined {
  const row = findOne<object>('SELECT * FROM cron_runs WHERE id = ?', id)
  return row ? (toRecord(resultColumns, row) as StoredRun) : undefined
}

/** Stores what a run has written so far. Once the run is over, its row holds all of that. */
export function keepOutput(runId: string, output: string): void {
  const change = 'UPDATE cron_runs SET output = ?, output_summary = substr(?, -2000)'
  run(`${change} WHERE id = ? AND status = 'running'`, output, output, runId)
}

/** A run whose summary already says everything has no text of its own. */
export function findOutput(runId: string): { output: string; steps: JobStep[] } | undefined {
  const run = findRun(runId)
  return run && { output: run.output ?? run.outputSummary ?? '', steps: run.steps ?? [] }
}

/** Runs whose result nobody has seen yet, the oldest first. */
export function listResults(): StoredRun[] {
  const rows = findAll<object>('SELECT * FROM cron_runs WHERE result IS NOT NULL ORDER BY started_at')
  return rows.map((row) => toRecord(resultColumns, row) as StoredRun)
}

export function noteResult({ jobId, runId, what }: NotedResult): void {
  // Closing a notice settles only the results that it has shown (`unread`), not those on their way to a chat or
  // conversation.
  const which = what === 'closed' ? "result = 'unread'" : 'result IS NOT NULL'
  const change = `UPDATE cron_runs SET result = ?, is_lost = ? WHERE job_id = ? AND id = COALESCE(?, id) AND ${which}`
  run(change, what === 'shown' ? 'unread' : null, Number(what === 'lost'), jobId, runId ?? null)
}

/** Whether the results of the job's latest runs, as many as `runs` says, were all lost. */
export function hasLost(jobId: string, runs: number): boolean {
  const latest = 'SELECT is_lost FROM cron_runs WHERE job_id = ? ORDER BY rowid DESC LIMIT ?'
  return findOne<{ lost: number }>(`SELECT SUM(is_lost) AS lost FROM (${latest})`, jobId, runs)?.lost === runs
}

/** Drops the news of earlier missed runs: only the last one is told. */
export function forgetMissed(jobId: string): void {
  run('UPDATE cron_runs SET result = NULL WHERE job_id = ? AND error = ?', jobId, MISSED)
}

export const hasResults = (jobId: string): boolean =>
  findOne('SELECT 1 FROM cron_runs WHERE job_id = ? AND result IS NOT NULL', jobId) !== null

/** Runs that were cut off get no end, since nobody has noted when the last host ended. */
export function endCutOffRuns(): void {
  run("UPDATE cron_runs SET status = 'aborted', error = ? WHERE status = 'running'", CUT_OFF)
}
