/** The scheduled jobs as the host knows them, and what their agents do here right now. In memory only. */
import { create } from 'zustand'
import type { CronJob, CronRun, JobStep } from '#shared/services/jobs.ts'
import { ipcClient } from '../base/ipc/ipc-client.ts'

export interface CronExecutionProgress {
  iteration: number
  /** How many have ended. */
  toolCalls: number
  /** "initializing", "thinking", or the tool that was called last. */
  currentStep: string
}

interface Execution {
  startedAt: number
  progress?: CronExecutionProgress
}

export interface CronAgentLogEntry extends JobStep {
  jobId: string
}

/** What the jobs' agents do here is kept apart from the jobs, so that reading those anew leaves it as it is. */
interface JobState {
  /** Newest first. */
  jobs: CronJob[]
  /**
   * Newest first: the latest of all jobs, and behind them older ones of jobs that were looked at. So its first `MAX_RUNS`
   * are the latest of all.
   */
  runs: CronRun[]
  /** By job: the runs that are under way in this window. */
  executions: Record<string, Execution>
  /** By job: what its latest run here has done. */
  agentLogs: Record<string, CronAgentLogEntry[]>
}

interface JobActions {
  /** This and `loadRuns` never fail; what could not be read stays as it was. */
  loadJobs(): Promise<void>
  /** Loads the latest runs of all jobs, or of one. */
  loadRuns(jobId?: string): Promise<void>
  updateJob(jobId: string, patch: Partial<CronJob>): void
  /** Notes that the job's time has come. */
  countFire(jobId: string): void
  removeJob(jobId: string): void
  recordRun(run: CronRun): void
  appendAgentLog(entry: CronAgentLogEntry): void
  /** The job's latest run begins, and the log of the one before goes. */
  setExecutionStarted(jobId: string): void
  updateExecutionProgress(jobId: string, progress: CronExecutionProgress): void
  clearExecutionState(jobId: string): void
}

export const MAX_RUNS = 100
/** The log of one run, which is stored with it. */
const MAX_LOG_LINES = 1000

export const useCronStore = create<JobState & JobActions>()((set) => ({
  jobs: [],
  runs: [],
  executions: {},
  agentLogs: {},

  async loadJobs() {
    const jobs = await read('jobs', () => ipcClient.invoke('CronScheduler.listJobs', {}))
    if (jobs) set({ jobs })
  },

  async loadRuns(jobId) {
    const request = { limit: MAX_RUNS, ...(jobId !== undefined && { jobId }) }
    const runs = await read('runs', () => ipcClient.invoke('CronScheduler.listRuns', request))
    if (runs) set((state) => ({ runs: mergeRuns(state.runs, runs) }))
  },

  updateJob: (jobId, patch) =>
    set(({ jobs }) => ({ jobs: jobs.map((job) => (job.id === jobId ? { ...job, ...patch } : job)) })),

  countFire: (jobId) =>
    set(({ jobs }) => ({
      jobs: jobs.map((job) => {
        const { missedAt: _missed, ...fired } = job
        return job.id === jobId ? { ...fired, lastFiredAt: Date.now(), fireCount: job.fireCount + 1 } : job
      }),
    })),

  removeJob: (jobId) =>
    set(({ jobs, runs, agentLogs: { [jobId]: _log, ...agentLogs } }) => ({
      jobs: jobs.filter(({ id }) => id !== jobId),
      runs: runs.filter((run) => run.jobId !== jobId),
      agentLogs,
    })),

  recordRun: (run) =>
    // An agent may have removed its own job, and with it all its runs.
    set(({ jobs, runs }) =>
      jobs.some(({ id }) => id === run.jobId) ? { runs: mergeRuns(runs, [run]) } : {},
    ),

  appendAgentLog: (entry) =>
    set(({ agentLogs }) => {
      const lines = [...(agentLogs[entry.jobId] ?? []), entry].slice(-MAX_LOG_LINES)
      return { agentLogs: { ...agentLogs, [entry.jobId]: lines } }
    }),

  setExecutionStarted: (jobId) =>
    set(({ executions, agentLogs }) => ({
      executions: { ...executions, [jobId]: { startedAt: Date.now() } },
      agentLogs: { ...agentLogs, [jobId]: [] },
    })),

  updateExecutionProgress: (jobId, progress) =>
    set(({ executions }) => {
      const execution = executions[jobId]
      return execution ? { executions: { ...executions, [jobId]: { ...execution, progress } } } : {}
    }),

  clearExecutionState: (jobId) =>
    set(({ executions: { [jobId]: _ended, ...executions }, jobs }) => ({
      executions,
      jobs: jobs.map((job) => (job.id === jobId ? { ...job, executing: false } : job)),
    })),
}))

/** Keeps only the latest runs, of all jobs and of each, since the window may be open for weeks. */
function mergeRuns(known: CronRun[], read: CronRun[]): CronRun[] {
  const runs = new Map([...known, ...read].map((run) => [run.id, run]))
  const counts = new Map<string, number>()
  return [...runs.values()]
    .sort((a, b) => b.startedAt - a.startedAt)
    .filter(({ jobId }, index) => {
      const count = (counts.get(jobId) ?? 0) + 1
      counts.set(jobId, count)
      return index < MAX_RUNS || count <= MAX_RUNS
    })
}

async function read<Item>(
  what: string,
  ask: () => Promise<Item[] | { error: string }>,
): Promise<Item[] | undefined> {
  try {
    const answer = await ask()
    if (Array.isArray(answer)) return answer
    throw new Error(answer.error)
  } catch (error) {
    console.error(`[CronStore] Failed to load ${what}:`, error)
    return undefined
  }
}
