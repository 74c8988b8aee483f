import { useEffect, useState } from 'react'
import { ipcClient } from '../../base/ipc/ipc-client.ts'
import { useCronStore } from '../../stores/job-store.ts'

/**
 * On which of the days each job is due, by its id. Undefined until the host has answered, which takes a moment with hundreds
 * of jobs.
 */
export function useDueDays(days: number[]): Record<string, number[]> | undefined {
  const jobs = useCronStore((state) => state.jobs)
  const [due, setDue] = useState<Record<string, number[]>>()
  const wanted = days.join()
  // biome-ignore lint/correctness/useExhaustiveDependencies: a job that has changed may be due on other days
  useEffect(() => {
    if (!wanted) return
    const stop = new AbortController()
    const request = { days: wanted.split(',').map(Number) }
    ipcClient.invoke('CronScheduler.listDueDays', request, stop.signal).then(
      (answer) => answer.error === undefined && setDue(answer.due),
      (error) => stop.signal.aborted || console.error('[CronPanel] The calendar has no marks:', error),
    )
    return () => stop.abort()
  }, [wanted, jobs])
  return due
}
