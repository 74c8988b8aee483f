import { Bot, Link } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import type { Team } from '../../../stores/team/teams.ts'
import { TaskRow } from '../../chat/task/TaskRow.tsx'
import { ListProgress } from '../ListProgress.tsx'
import { progressOf } from './progress.ts'

export function TeamTaskList({ team: { tasks, members } }: { team: Team }) {
  const { t } = useTranslation(['tavrin', 'common'])
  const { percent } = progressOf(tasks)
  const isAtWork = members.some(({ status }) => status !== 'stopped')
  return (
    <>
      <ListProgress label={t('steps.teamProgress')} percent={percent} tone="agent">
        {percent}%
      </ListProgress>
      {tasks.map(({ id, status, subject, activeForm, owner, dependsOn }) => (
        <TaskRow
          key={id}
          status={status === 'in_progress' && !isAtWork ? 'interrupted' : status}
          owner={
            (owner || dependsOn.length > 0) && (
              <span className="workspace-facts">
                {owner && (
                  <span>
                    <Bot aria-hidden /> {owner}
                  </span>
                )}
                {dependsOn.length > 0 && (
                  <span>
                    <Link aria-hidden /> {dependsOn.length}{' '}
                    {t('common:unit.deps', { count: dependsOn.length })}
                  </span>
                )}
              </span>
            )
          }
        >
          {activeForm || subject}
        </TaskRow>
      ))}
    </>
  )
}
