/**
 * The kinds of work that end when the page is loaded again, or gives way to another window. All other work goes on in the
 * host, or the page has it again when it comes back.
 */
import { hasRuns } from '../../lib/agent/runs.ts'
import { listRunningJobs } from '../../lib/jobs/run-job.ts'
import { texts } from '../../locales/texts.ts'
import { useAgentStore } from '../../stores/agent-store.ts'
import { useInstallStore } from '../../stores/skill-install-store.ts'
import { useSshStore } from '../../stores/ssh-store.ts'
import { listTeamsAtWork, useTeamStore } from '../../stores/team-store.ts'

export const endsWithPage = {
  agent: () =>
    hasRuns() ||
    Object.values(useAgentStore.getState().activeSubAgents).some(({ isRunning }) => isRunning) ||
    listTeamsAtWork(useTeamStore.getState()).length > 0,
  job: () => listRunningJobs().length > 0,
  terminal: () =>
    Object.values(useSshStore.getState().sessions).some(({ status }) =>
      ['connected', 'connecting'].includes(status),
    ),
  skill: () => useInstallStore.getState().pending?.isInstalling === true,
}

export const findEnding = () =>
  (Object.keys(endsWithPage) as (keyof typeof endsWithPage)[]).filter((work) => endsWithPage[work]())

/** Names the work that would end with the page, in the user's language. Empty while there is none. */
export const nameEnding = (): string =>
  new Intl.ListFormat(texts.language).format(
    findEnding().map((work) => texts.t(`work.${work}`, { ns: 'updates' })),
  )
