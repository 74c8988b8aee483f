import { Clock } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { create } from 'zustand'
import type { JobStep } from '#shared/services/jobs.ts'
import { ipcClient } from '../../base/ipc/ipc-client.ts'
import { asFailed } from '../../base/ipc/or-failed.ts'
import { TextWhenLoaded } from '../markdown/TextWhenLoaded.tsx'
import { CopyButton } from '../ui/CopyButton.tsx'
import { Dialog } from '../ui/Dialog.tsx'
import { Spinner } from '../ui/Spinner.tsx'
import { JobSteps } from './AgentLogPanel.tsx'

interface OpenRun {
  title: string
  /** The run whose text the host knows. Without it, `text` is shown. */
  runId?: string
  text?: string
  folder?: string | undefined
}

const useOpenRun = create<{ run?: OpenRun | undefined }>()(() => ({}))

/** Opens the dialog, also from outside of the jobs panel, for example from a notice. */
export const openRunText = (run: OpenRun) => useOpenRun.setState({ run })

const close = () => useOpenRun.setState({ run: undefined })

/** All that the agent of a job has written and done in a run. */
export function RunTextDialog() {
  const { t } = useTranslation('jobs')
  const { run } = useOpenRun()
  const [answer, setAnswer] = useState<{ run: OpenRun; output?: string; steps?: JobStep[]; error?: string }>()
  useEffect(() => {
    if (!run) return
    const { runId, text } = run
    if (runId === undefined) return setAnswer({ run, output: text ?? '' })
    ipcClient
      .invoke('CronScheduler.readOutput', { runId })
      .catch(asFailed)
      .then((read) => setAnswer({ run, ...read }))
  }, [run])
  // While the dialog fades out, its text stays.
  const read = run === undefined || answer?.run === run ? answer : undefined
  return (
    <Dialog
      open={run !== undefined}
      onOpenChange={close}
      icon={<Clock />}
      title={(run ?? answer?.run)?.title ?? ''}
      size="lg"
      footer={read?.output ? <CopyButton text={read.output} /> : undefined}
    >
      {read === undefined && <Spinner />}
      {read?.error !== undefined && <p className="text-danger">{read.error}</p>}
      {read?.output !== undefined && (
        <TextWhenLoaded text={read.output || t('run.noOutput')} folder={read.run.folder} onOpen={close} />
      )}
      {read?.steps && <JobSteps steps={read.steps} />}
    </Dialog>
  )
}
