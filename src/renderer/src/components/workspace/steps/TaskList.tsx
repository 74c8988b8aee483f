/*
 * Shows a progress bar and then one row per task, in the order of the array. The figures cover
 * just the tasks passed in, so the plan's tasks and the others each have their own bar.
 */
import { useTranslation } from 'react-i18next'
import type { TaskItem } from '../../../stores/task/lists.ts'
import { SessionTask } from '../../chat/task/SessionTask.tsx'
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
      {tasks.map((task) => (
        <SessionTask key={task.id} {...task} />
      ))}
    </>
  )
}
