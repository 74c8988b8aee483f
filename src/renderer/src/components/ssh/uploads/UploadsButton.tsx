import { Upload } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { useShallow } from 'zustand/react/shallow'
import { useSshStore } from '../../../stores/ssh-store.ts'
import { Badge } from '../../ui/Badge.tsx'
import { Button } from '../../ui/Button.tsx'
import { Popover } from '../../ui/Popover.tsx'
import { isUnderWay, UploadRow } from './UploadRow.tsx'
import './uploads.css'

/** The list hangs from its button, so that the terminal stays in sight and in use. */
export function UploadsButton() {
  const { t } = useTranslation('ssh', { keyPrefix: 'uploads' })
  // In the order in which they began: a row that is read must not move with each piece that is sent.
  const tasks = useSshStore(useShallow(({ uploadTasks }) => Object.values(uploadTasks).reverse()))
  const running = tasks.filter(isUnderWay).length
  return (
    <Popover
      label={t('title')}
      align="end"
      className="uploads p-0!"
      trigger={
        <Button variant="ghost" icon={<Upload aria-hidden />}>
          {t('title')}
          {running > 0 && (
            <Badge tone="info" className="ml-1.5">
              {running}
            </Badge>
          )}
        </Button>
      }
    >
      <header>
        <b>{t('title')}</b>
        <p>{t('description')}</p>
      </header>
      {tasks.length ? (
        <ul>
          {tasks.map((task) => (
            <UploadRow key={task.taskId} task={task} />
          ))}
        </ul>
      ) : (
        <p className="none">{t('none')}</p>
      )}
    </Popover>
  )
}
