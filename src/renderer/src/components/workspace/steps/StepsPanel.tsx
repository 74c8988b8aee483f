/** How far the work has come: the tasks of the session's plan, its other tasks, and the board of the team. */
import { Circle, ClipboardList, Users } from 'lucide-react'
import type { ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { useTaskStore } from '../../../stores/task-store.ts'
import { useTeamStore } from '../../../stores/team-store.ts'
import { Badge } from '../../ui/Badge.tsx'
import { EmptyState } from '../../ui/EmptyState.tsx'
import { PanelCaption } from '../../ui/PanelHeader.tsx'
import { Spinner } from '../../ui/Spinner.tsx'
import { useIsAgentRunning, useOtherConversation, useSessionPlan } from '../session-state.ts'
import { progressOf, type TaskState } from './progress.ts'
import { TaskList } from './TaskList.tsx'
import { TeamTaskList } from './TeamTaskList.tsx'

/**
 * Splits the session's tasks by plan and puts the team's board below them. Each of the three
 * sections is left out when its list is empty, so no progress bar stands over nothing.
 */
export function StepsPanel() {
  const { t } = useTranslation(['tavrin', 'layout'])
  const tasks = useTaskStore((state) => state.tasks)
  const team = useTeamStore((state) => state.activeTeam)
  // Undefined while the team's own conversation is on screen; the line under the team's title
  // therefore appears only when the work belongs elsewhere.
  const conversation = useOtherConversation(team?.sessionId)
  const plan = useSessionPlan()
  const isRunning = useIsAgentRunning()
  const planTasks = plan ? tasks.filter(({ planId }) => planId === plan.id) : []
  // With plan A on screen, a task of A goes to `planTasks`, a task without a plan goes here, and a
  // task of plan B is in neither list. Without a plan, all of them go here.
  const otherTasks = plan ? tasks.filter(({ planId }) => !planId) : tasks

  // The team's tasks count too, so a board alone is enough to fill the panel. While the agent
  // runs, tasks may still come, hence a spinner instead of the empty state.
  if (!tasks.length && !team?.tasks.length) {
    return isRunning ? (
      <p className="flex items-center justify-center gap-2 py-8 text-ink-faint">
        <Spinner /> {t('steps.agentWorking')}
      </p>
    ) : (
      <EmptyState icon={<Circle />} title={t('steps.noTasks')} description={t('steps.noTasksDesc')} />
    )
  }
  return (
    <>
      {plan && planTasks.length > 0 && (
        <section className="workspace-section">
          <ListTitle icon={<ClipboardList />} title={plan.title} tasks={planTasks} />
          <TaskList tasks={planTasks} />
        </section>
      )}
      {otherTasks.length > 0 && (
        <section className="workspace-section">
          <TaskList tasks={otherTasks} />
        </section>
      )}
      {team && team.tasks.length > 0 && (
        <section className="workspace-section">
          <ListTitle icon={<Users />} title={team.name || t('layout:rightPanel.team')} tasks={team.tasks} />
          {conversation && <p className="truncate text-ink-faint">{conversation}</p>}
          <TeamTaskList team={team} />
        </section>
      )}
    </>
  )
}

/**
 * Needs nothing but a status from each task, so session tasks and team tasks both fit. Two
 * completed out of five give the badge 2/5.
 */
function ListTitle({ icon, title, tasks }: { icon: ReactNode; title: string; tasks: TaskState[] }) {
  const { completed, total } = progressOf(tasks)
  return (
    <PanelCaption icon={icon} title={title}>
      <Badge>
        {completed}/{total}
      </Badge>
    </PanelCaption>
  )
}
