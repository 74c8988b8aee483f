import { ipcClient } from '../../base/ipc/ipc-client.ts'
import { texts } from '../../locales/texts.ts'
import { useAgentStore } from '../../stores/agent-store.ts'
import { useCronStore } from '../../stores/job-store.ts'
import { useInstallStore } from '../../stores/skill-install-store.ts'
import { useSshStore } from '../../stores/ssh-store.ts'
import { useTeamStore } from '../../stores/team-store.ts'
import { findEnding, nameEnding } from '../updates/ends-with-page.ts'

/** A start step. The host knows what would end with this window, and asks the user of another one before it takes over. */
export function tellWork(): () => void {
  let told: string | undefined
  const tell = () => {
    // A run changes these stores many times, so the host is told only when the kinds of work change.
    const work = findEnding().join()
    if (work === told) return
    told = work
    ipcClient.send('MainWindow.noteWork', { names: nameEnding(), language: texts.language })
  }
  const stops = [
    ...[useAgentStore, useTeamStore, useCronStore, useSshStore, useInstallStore].map((store) =>
      store.subscribe(tell),
    ),
    ipcClient.onStatus((status) => {
      if (status !== 'open') return
      // With the connection the host forgets what it was told, and another window may have been the last to tell.
      told = undefined
      tell()
    }),
  ]
  return () => {
    for (const stop of stops) stop()
  }
}
