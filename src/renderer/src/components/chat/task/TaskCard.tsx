/*
 * Draws a task list from the stores, not from the call. The call's output serves to find a task
 * id, and that id decides whose list is shown: that of the team which has the task, or else the
 * conversation's own. While a task is in progress, the pending ones at the end are folded behind a
 * button.
 */
import { useMemo, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { useTaskStore } from '../../../stores/task-store.ts'
import { stateOfTask } from '../../../stores/team/task-state.ts'
import { type TeamState, useTeamStore } from '../../../stores/team-store.ts'
import { StatusDot } from '../../ui/StatusDot.tsx'
import { Step } from '../../ui/Step.tsx'
import type { ToolCallView } from '../tool-call/call-view.ts'
import { ToolCallCard } from '../tool-call/ToolCallCard.tsx'
import { SessionTask } from './SessionTask.tsx'

/** Shows the task list as it is now, whichever call has changed it. A failed call shows its failure instead. */
export function TaskCard(call: ToolCallView) {
  return call.failure ? <ToolCallCard {...call} /> : <TaskList {...call} />
}

function TaskList({ name, input, output }: ToolCallView) {
  const { t } = useTranslation('chat')
  const ownTasks = useTaskStore((state) => state.tasks)
  const taskId = useMemo(() => readTaskId(output), [output])
  const team = useTeamStore((state) => findTeam(state, taskId))
  // The spread comes first, so the state worked out from the team replaces the task's stored
  // status.
  const tasks = team?.tasks.map((task) => ({ ...task, status: stateOfTask(team, task) })) ?? ownTasks
  const [isWhole, setWhole] = useState(false)
  // A TaskCreate call with a subject keeps its card while the list is still empty; other calls
  // then draw nothing.
  const isNew = name === 'TaskCreate' && Boolean(input.subject)
  // This return must stay below the hooks, which have to run in the same order on each render.
  if (!tasks.length && !isNew) return null

  const completed = tasks.filter(({ status }) => status === 'completed').length
  const isUnderWay = tasks.some(({ status }) => status === 'in_progress')
  // With completed, in_progress, pending, pending this is 1, so two tasks are visible and two
  // hidden. Pending tasks before the last active one stay visible. Under way means at least one
  // task is not pending, so the -1 of an empty search cannot reach the slice.
  const lastActive = tasks.findLastIndex(({ status }) => status !== 'pending')
  const visible = isUnderWay && !isWhole ? tasks.slice(0, lastActive + 1) : tasks
  const hidden = tasks.length - visible.length
  return (
    <Step
      mark={<StatusDot status="thought" />}
      name={t('todo.tasksDone', { completed, total: tasks.length })}
    >
      {visible.map((task) => (
        <SessionTask key={task.id} {...task} />
      ))}
      {hidden > 0 && (
        <button type="button" className="task-more" onClick={() => setWhole(true)}>
          <StatusDot status="unknown" />
          {t('todo.moreTasks', { count: hidden })}
        </button>
      )}
      {isWhole && isUnderWay && (
        <button type="button" className="task-more" onClick={() => setWhole(false)}>
          {t('todo.showLess')}
        </button>
      )}
    </Step>
  )
}

/**
 * Takes the first id in the text without parsing it, so an output that is not whole JSON can still
 * match. The pattern allows no space after the colon.
 */
function readTaskId(output: ToolCallView['output']): string | undefined {
  return typeof output === 'string' ? /"task_id":"([^"]+)"/.exec(output)?.[1] : undefined
}

/** A call that was made for a team concerns the team's board, also when the team has finished. */
function findTeam({ activeTeam, backgroundTeams, teamHistory }: TeamState, taskId: string | undefined) {
  // Without an id the caller falls back to the conversation's own tasks. Otherwise the order of
  // the list below decides, with the active team first.
  if (taskId === undefined) return undefined
  const teams = [...(activeTeam ? [activeTeam] : []), ...backgroundTeams, ...teamHistory]
  return teams.find(({ tasks }) => tasks.some(({ id }) => id === taskId))
}
