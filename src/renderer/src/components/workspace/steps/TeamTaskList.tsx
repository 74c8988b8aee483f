/*
 * Shows the share of completed team tasks and a row for each task with its owner and its number of
 * dependencies. The bar counts the stored statuses, while a row shows the state that `stateOfTask`
 * works out from the task and its team, so the two need not rest on the same value.
 */
import { Bot, Link } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { useIsAtWork } from '../../../hooks/use-is-at-work.ts'
import { stateOfTask } from '../../../stores/team/task-state.ts'
import type { Team } from '../../../stores/team/teams.ts'
import { TaskRow } from '../../chat/task/TaskRow.tsx'
import { ListProgress } from '../ListProgress.tsx'
import { progressOf } from './progress.ts'

export function TeamTaskList({ team }: { team: Team }) {
  const { t } = useTranslation(['tavrin', 'common'])
  const { sessionId, tasks } = team
  // Asked about the team's own session, which may differ from the one on screen. When it is not at
  // work, a task in progress is shown as interrupted, since a row that still looks active would
  // mislead.
  const isAtWork = useIsAtWork(sessionId ?? null)
  const { percent } = progressOf(tasks)
  return (
    <>
      <ListProgress label={t('steps.teamProgress')} percent={percent} tone="agent">
        {percent}%
      </ListProgress>
      {tasks.map((task) => {
        const { id, subject, activeForm, owner, dependsOn } = task
        const state = stateOfTask(team, task)
        return (
          <TaskRow
            key={id}
            status={state === 'in_progress' && !isAtWork ? 'interrupted' : state}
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
        )
      })}
    </>
  )
}
