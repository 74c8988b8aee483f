/*
 * Draws one upload as a list row and decides, for the rest of the folder as well, when an upload
 * has ended. A stage found in the table of ends gives the row its tone and icon, a button to clear
 * it and a closing text. Any other stage counts as under way and gets a cancel button, a progress
 * bar and the amounts so far. The row keeps no copy of the task: cancelling and clearing go
 * through the store, which hands the changed task back.
 */
import { CircleCheck, CircleSlash, CircleX, Folder, Upload } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { fileFailure } from '../../../locales/file-failure.ts'
import { type SshUploadTask, useSshStore } from '../../../stores/ssh-store.ts'
import { Button } from '../../ui/Button.tsx'
import { Progress } from '../../ui/Progress.tsx'

const ENDS = {
  done: { tone: 'success', icon: CircleCheck },
  error: { tone: 'danger', icon: CircleX },
  canceled: { tone: undefined, icon: CircleSlash },
} as const

/**
 * A stage without an entry in the table has no end yet, so a new closing stage must be entered
 * there or its row would go on offering to cancel.
 */
const endOf = (stage: SshUploadTask['stage']) =>
  stage in ENDS ? ENDS[stage as keyof typeof ENDS] : undefined

export const isUnderWay = ({ stage }: SshUploadTask) => endOf(stage) === undefined

/** First what is sent and where to, then how far it is. */
export function UploadRow({ task }: { task: SshUploadTask }) {
  const { t } = useTranslation(['ssh', 'common'])
  const { taskId, connectionId, name, isFolder, remoteDir, stage, progress, message, code, words } = task
  // The task knows its connection by id alone. If that connection is no longer in the store, the
  // name is undefined and the row shows just the folder.
  const machine = useSshStore(({ connections }) => connections.find(({ id }) => id === connectionId)?.name)
  const [isCanceling, setCanceling] = useState(false)
  const end = endOf(stage)
  const Icon = end?.icon ?? (isFolder ? Folder : Upload)
  const cancel = async () => {
    // Keeps the button busy until the store has answered. The row itself changes when the task's
    // stage does.
    setCanceling(true)
    await useSshStore.getState().cancelUpload(taskId)
    setCanceling(false)
  }
  return (
    <li data-tone={end ? end.tone : 'info'} title={taskId}>
      <Icon aria-hidden />
      <div>
        <b className="truncate">{name}</b>
        <small title={remoteDir}>
          {machine && <span>{machine}:</span>}
          <span className="path">
            <bdi>{remoteDir}</bdi>
          </span>
        </small>
      </div>
      {end ? (
        <Button variant="ghost" size="sm" onClick={() => useSshStore.getState().clearUploadTask(taskId)}>
          {t('common:action.clear')}
        </Button>
      ) : (
        <Button variant="ghost" size="sm" busy={isCanceling} onClick={() => void cancel()}>
          {t('common:action.cancel')}
        </Button>
      )}
      {end ? (
        <small className="end">
          {message ? fileFailure({ error: message, code, words }) : t(`uploads.stage.${stage}`)}
        </small>
      ) : (
        <>
          <Progress
            label={t(`uploads.stage.${stage}`)}
            tone="info"
            value={progress?.total ? progress.current / progress.total : null}
          />
          <div className="line">
            {t(`uploads.stage.${stage}`)}
            {progress && (
              <>
                <span className="facts">{progress.percent}%</span>
                <span className="facts">{countsOf(task)}</span>
              </>
            )}
          </div>
        </>
      )}
    </li>
  )
}

const MEGABYTE = 1_000_000

/**
 * The upload stage counts in bytes and is shown in megabytes of a million bytes, while other
 * stages show their bare numbers, such as "3 / 12".
 */
function countsOf({ stage, progress }: SshUploadTask): string {
  if (!progress) return ''
  const { current, total } = progress
  if (stage !== 'upload') return `${current} / ${total}`
  // The total picks the decimals for both numbers: 1,234,000 of 2,500,000 gives "1.2 / 2.5 MB",
  // and 12,400,000 of 25,000,000 gives "12 / 25 MB".
  const digits = total < 10 * MEGABYTE ? 1 : 0
  return `${(current / MEGABYTE).toFixed(digits)} / ${(total / MEGABYTE).toFixed(digits)} MB`
}
