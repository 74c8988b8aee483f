import type { CronRun } from '#shared/services/jobs.ts'
import { MarkdownContent } from '../markdown/MarkdownContent.tsx'
import { errorOf } from './format.ts'

/** What a run has to say for itself, and what its agent has written. One that was cut off has both. */
export function RunText({ run }: { run: CronRun }) {
  const error = errorOf(run)
  return (
    <>
      {error && <pre className="run-text">{error}</pre>}
      {run.outputSummary && (
        <div className="run-text">
          <MarkdownContent text={run.outputSummary} />
        </div>
      )}
    </>
  )
}
