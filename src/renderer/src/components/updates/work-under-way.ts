/** Whether an end of the application would cut something off, anywhere in this window. */
import { hasRuns } from '../../lib/agent/runs.ts'
import { listRunningJobs } from '../../lib/jobs/run-job.ts'
import { useAgentStore } from '../../stores/agent-store.ts'
import { useInstallStore } from '../../stores/skill-install-store.ts'
import { useSshStore } from '../../stores/ssh-store.ts'
import { useTeamStore } from '../../stores/team-store.ts'
import { useTranslateStore } from '../../stores/translate-store.ts'
import { useOpenFiles } from '../preview/open-files.ts'
import { isMemoryEdited } from '../settings/memory/use-memory-file.ts'

export function isWorkUnderWay(): boolean {
  const { activeSubAgents, backgroundProcesses } = useAgentStore.getState()
  const { sessions, uploadTasks } = useSshStore.getState()
  return (
    hasRuns() ||
    listRunningJobs().length > 0 ||
    Object.values(activeSubAgents).some(({ isRunning }) => isRunning) ||
    Object.values(backgroundProcesses).some(({ status }) => status === 'running') ||
    useTeamStore.getState().activeTeam?.members.some(({ status }) => status === 'working') === true ||
    Object.values(sessions).some(({ status }) => status === 'connected' || status === 'connecting') ||
    Object.values(uploadTasks).some(({ stage }) => !['done', 'error', 'canceled'].includes(stage)) ||
    useTranslateStore.getState().isTranslating ||
    useInstallStore.getState().pending?.isInstalling === true ||
    Object.values(useOpenFiles.getState()).some(({ isModified }) => isModified) ||
    isMemoryEdited() ||
    // What is typed there is kept nowhere else.
    document.querySelector('[role=dialog], [role=alertdialog]') !== null
  )
}
