/** What an end of the application would cut off or lose, anywhere in this window. */
import { isKept } from '../../hooks/use-kept-state.ts'
import { hasRuns } from '../../lib/agent/runs.ts'
import { listRunningJobs } from '../../lib/jobs/run-job.ts'
import type { enUpdates } from '../../locales/en/updates.ts'
import { useAgentStore } from '../../stores/agent-store.ts'
import { useInstallStore } from '../../stores/skill-install-store.ts'
import { useSshStore } from '../../stores/ssh-store.ts'
import { listTeamsAtWork, useTeamStore } from '../../stores/team-store.ts'
import { useTranslateStore } from '../../stores/translate-store.ts'
import { useOpenFiles } from '../preview/open-files.ts'
import { isMemoryEdited } from '../settings/memory/use-memory-file.ts'

export type Work = keyof typeof enUpdates.work

const looks: Record<Exclude<Work, 'typing'>, () => boolean> = {
  agent: () =>
    hasRuns() ||
    Object.values(useAgentStore.getState().activeSubAgents).some(({ isRunning }) => isRunning) ||
    listTeamsAtWork(useTeamStore.getState()).length > 0,
  job: () => listRunningJobs().length > 0,
  command: () =>
    Object.values(useAgentStore.getState().backgroundProcesses).some(({ status }) => status === 'running'),
  terminal: () =>
    Object.values(useSshStore.getState().sessions).some(({ status }) =>
      ['connected', 'connecting'].includes(status),
    ),
  transfer: () =>
    Object.values(useSshStore.getState().uploadTasks).some(
      ({ stage }) => !['done', 'error', 'canceled'].includes(stage),
    ),
  skill: () => useInstallStore.getState().pending?.isInstalling === true,
  // These are kept nowhere else.
  translation: () => {
    const { isTranslating, sourceText, translatedText } = useTranslateStore.getState()
    return isTranslating || /\S/.test(sourceText + translatedText)
  },
  message: () => isKept('edited '),
  file: () => Object.values(useOpenFiles.getState()).some(({ isModified }) => isModified) || isMemoryEdited(),
  dialog: () => document.querySelector('[role=dialog], [role=alertdialog]') !== null,
}

export const findWork = (): Work[] =>
  Object.entries(looks).flatMap(([work, isUnderWay]) => (isUnderWay() ? [work as Work] : []))
