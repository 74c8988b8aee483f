import { Clock } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { create } from 'zustand'
import { errorMessage } from '#shared/error-message.ts'
import { ipcClient } from '../../base/ipc/ipc-client.ts'
import { TextWhenLoaded } from '../markdown/TextWhenLoaded.tsx'
import { CopyButton } from '../ui/CopyButton.tsx'
import { Dialog } from '../ui/Dialog.tsx'
import { Spinner } from '../ui/Spinner.tsx'

const useOpenRun = create<{ runId?: string | undefined; title?: string }>()(() => ({}))

/** From wherever one has read of it. */
export const openRunText = (runId: string, title: string) => useOpenRun.setState({ runId, title })

/** All that the agent of a job has written in a run. */
export function RunTextDialog() {
  const { t } = useTranslation('jobs')
  const { runId, title = '' } = useOpenRun()
  const [answer, setAnswer] = useState<{ runId: string; output?: string; error?: string }>()
  useEffect(() => {
    if (!runId) return
    ipcClient
      .invoke('CronScheduler.readOutput', { runId })
      .catch((error) => ({ error: errorMessage(error) }))
      .then((read) => setAnswer({ runId, ...read }))
  }, [runId])
  // While the dialog fades out, its text stays.
  const read = runId === undefined || answer?.runId === runId ? answer : undefined
  return (
    <Dialog
      open={runId !== undefined}
      onOpenChange={() => useOpenRun.setState({ runId: undefined })}
      icon={<Clock />}
      title={title}
      size="lg"
      footer={read?.output ? <CopyButton text={read.output} /> : undefined}
    >
      {read === undefined && <Spinner />}
      {read?.error !== undefined && <p className="text-danger">{read.error}</p>}
      {read?.output !== undefined && <TextWhenLoaded text={read.output || t('run.noOutput')} />}
    </Dialog>
  )
}
