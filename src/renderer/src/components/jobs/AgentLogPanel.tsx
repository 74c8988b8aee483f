import { CircleCheck, CircleX, Play, Terminal, Wrench } from 'lucide-react'
import type { JobStep } from '#shared/services/jobs.ts'
import { useFollowEnd } from '../../hooks/use-follow-end.ts'
import { useCronStore } from '../../stores/job-store.ts'
import { formatDate } from './format.ts'

const ICONS = { start: Play, tool_call: Wrench, tool_result: Terminal, error: CircleX, end: CircleCheck }
/** The same empty list each time. A new one would have the panel drawn again. */
const NONE: JobStep[] = []

/** What the agent of the job does, or has done last. */
export function AgentLogPanel({ jobId }: { jobId: string }) {
  return <JobSteps steps={useCronStore((state) => state.agentLogs[jobId] ?? NONE)} />
}

export function JobSteps({ steps }: { steps: JobStep[] }) {
  const box = useFollowEnd<HTMLDivElement>(steps, true)
  if (!steps.length) return null
  return (
    <div ref={box} className="job-log">
      {steps.map(({ timestamp, type, content }, index) => {
        const Icon = ICONS[type]
        return (
          // biome-ignore lint/suspicious/noArrayIndexKey: several lines may come in one millisecond
          <div key={`${timestamp} ${index}`} data-failed={type === 'error' || undefined}>
            <Icon aria-hidden />
            <time>{formatDate(timestamp, 'exactTime')}</time>
            <span className="truncate" title={content}>
              {content}
            </span>
          </div>
        )
      })}
    </div>
  )
}
