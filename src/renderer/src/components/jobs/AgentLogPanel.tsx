import { CircleCheck, CircleX, Play, Terminal, Wrench } from 'lucide-react'
import { useFollowEnd } from '../../hooks/use-follow-end.ts'
import { type CronAgentLogEntry, useCronStore } from '../../stores/job-store.ts'
import { formatDate } from './format.ts'

const ICONS = { start: Play, tool_call: Wrench, tool_result: Terminal, error: CircleX, end: CircleCheck }
/** One list for all, so that nothing is drawn again for want of lines. */
const NONE: CronAgentLogEntry[] = []

/** What the agent does, or has done last. */
export function AgentLogPanel({ jobId }: { jobId: string }) {
  const lines = useCronStore((state) => state.agentLogs[jobId] ?? NONE)
  const box = useFollowEnd<HTMLDivElement>(lines, true)
  if (!lines.length) return null
  return (
    <div ref={box} className="job-log">
      {lines.map(({ timestamp, type, content }, index) => {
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
