import { useTranslation } from 'react-i18next'
import type { TaskItem } from '../../../stores/task/lists.ts'
import { TaskRow } from '../../chat/task/TaskRow.tsx'
import { ListProgress } from '../ListProgress.tsx'
import { progressOf } from './progress.ts'

export function TaskList({ tasks }: { tasks: TaskItem[] }) {
  const { t } = useTranslation('tavrin')
  const { completed, total, percent } = progressOf(tasks)
  return (
    <>
      <ListProgress label={t('steps.progress')} percent={percent}>
        {completed}/{total} ({percent}%)
      </ListProgress>
      {tasks.map(({ id, status, subject, activeForm }) => (
        <TaskRow key={id} status={status}>
          {(status === 'in_progress' && activeForm) || subject}
        </TaskRow>
      ))}
    </>
  )
}
