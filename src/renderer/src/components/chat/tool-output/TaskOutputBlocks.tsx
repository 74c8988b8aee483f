/*
 * Draws tasks on plates: a single one from the input of the call that creates it, and a whole list
 * from the JSON that a tool answered. Both use `TaskRow` for a task. An answer that holds no list
 * of tasks falls back to the plain text block.
 */
import { ListChecks } from 'lucide-react'
import { useMemo } from 'react'
import { useTranslation } from 'react-i18next'
import { Plate } from '../../ui/Plate.tsx'
import { TaskRow } from '../task/TaskRow.tsx'
import { textOf } from '../tool-call/tool-input.ts'
import { LongList } from './LongList.tsx'
import { OutputBlock } from './OutputBlock.tsx'
import { parseJson } from './parse-output.ts'

/** The task that is being created. */
export function TaskCreateInputBlock({ input }: { input: Record<string, unknown> }) {
  const { t } = useTranslation('chat')
  const [subject, description] = [textOf(input.subject), textOf(input.description)]
  // While there is no subject to show, no plate is drawn at all.
  if (!subject) return null
  return (
    <Plate icon={<ListChecks aria-hidden />} title={t('toolCall.taskList')}>
      <div className="px-3 pb-2.5">
        <TaskRow status="pending">
          <span className="font-medium text-ink">{subject}</span>
        </TaskRow>
        {description && <p className="ml-6 line-clamp-2 text-xs text-ink-soft">{description}</p>}
      </div>
    </Plate>
  )
}

interface ListedTask {
  id: string
  subject: string
  status: string
  owner?: string | null
}

/** The list as it stood when the agent looked at it. */
export function TaskListOutputBlock({ output }: { output: string }) {
  const { t } = useTranslation('chat')
  const tasks = useMemo(() => {
    const list = (parseJson(output) as { tasks?: unknown } | undefined)?.tasks
    // Only the subject is checked. The optional chaining lets a null entry fail the test instead
    // of throwing.
    return Array.isArray(list)
      ? list.filter((task?: ListedTask): task is ListedTask => typeof task?.subject === 'string')
      : undefined
  }, [output])
  // An empty list is still a list: it gets a plate with "0/0", not the plain text.
  if (!tasks) return <OutputBlock output={output} />
  // Counts over all the tasks, including those that `LongList` has not drawn yet.
  const completed = tasks.filter(({ status }) => status === 'completed').length
  return (
    <Plate
      icon={<ListChecks aria-hidden />}
      title={t('toolCall.taskList')}
      facts={`${completed}/${tasks.length}`}
    >
      <LongList items={tasks}>
        {({ id, subject, status, owner }) => (
          <div key={id} className="px-3">
            <TaskRow status={status} owner={textOf(owner)}>
              {subject}
            </TaskRow>
          </div>
        )}
      </LongList>
    </Plate>
  )
}
