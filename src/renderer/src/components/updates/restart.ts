/**
 * The restart into a new version that has arrived. While it would cut off work, the user decides when it comes. The notice
 * shows that choice for as long as it holds, also after a reload; closing the notice takes the choice back.
 */
import { ipcClient } from '../../base/ipc/ipc-client.ts'
import { texts } from '../../locales/texts.ts'
import { useNotifyStore } from '../../stores/notify-store.ts'
import { UPDATE_NOTICE as id, t } from './notice.ts'

/**
 * Work must be over at two looks, this far apart: an agent that has just ended may begin with the next message that waits
 * for it.
 */
const LOOK_AGAIN_MS = 2000
/** The restart waits until the user has not typed for this long. */
const TYPING_PAUSE_MS = 5000
/** Where the version is noted into which the user wants to restart once everything is done. */
const CHOICE = 'zenthari-restarts-when-done'

let waiting: ReturnType<typeof setInterval> | undefined
let lastKeyAt = Number.NEGATIVE_INFINITY

export function followTyping(): () => void {
  const note = () => {
    lastKeyAt = performance.now()
  }
  addEventListener('keydown', note, true)
  return () => {
    removeEventListener('keydown', note, true)
    clearInterval(waiting)
  }
}

/** Restarts at once only if the user `expects` it, and offers the restart otherwise. */
export async function restartInto(version: string, expects: boolean): Promise<void> {
  if (!waiting && sessionStorage.getItem(CHOICE) === version) return waitForWork(version)
  // A user who asks for the update once more may have changed their mind, and is asked once more.
  callOff()
  const work = await nameWork()
  if (expects && !work) return restart()
  const now = { label: t('restartNow'), onClick: () => void restart(), isPrimary: !work }
  const whenDone = { label: t('whenDone'), onClick: () => waitForWork(version), isPrimary: true }
  useNotifyStore.getState().push(t('ready', { version }), work && t('stillWorking', { work }), {
    id,
    persistent: true,
    actions: work ? [whenDone, now] : [now],
  })
}

function waitForWork(version: string): void {
  callOff()
  sessionStorage.setItem(CHOICE, version)
  let shown: string | undefined
  const show = (work: string) => {
    if (work === shown) return
    shown = work
    useNotifyStore.getState().push(t('restartsWhenDone', { version }), work && t('waitsFor', { work }), {
      id,
      persistent: true,
      actions: [
        { label: texts.t('action.cancel', { ns: 'common' }), onClick: callOff, isPrimary: false },
        { label: t('restartNow'), onClick: () => void restart(), isPrimary: false },
      ],
    })
  }
  show('')
  let wasResting = false
  const look = async () => {
    const work = await nameWork()
    if (waiting !== timer) return
    const isClosed = !useNotifyStore.getState().items.some((item) => item.id === id)
    if (isClosed) return callOff()
    if (work) show(work)
    else if (wasResting) return restart()
    wasResting = !work
  }
  const timer = setInterval(look, LOOK_AGAIN_MS)
  waiting = timer
  void look()
}

function callOff(): void {
  clearInterval(waiting)
  waiting = undefined
  sessionStorage.removeItem(CHOICE)
}

async function restart(): Promise<void> {
  callOff()
  useNotifyStore.getState().push(t('restarting'), '', { id, progress: null })
  await ipcClient.invoke('Updater.installUpdate')
}

/** Names the work that a restart would cut off; empty when there is none. */
async function nameWork(): Promise<string> {
  // Loaded only here, since it imports from every corner of the window, and many windows never see an update.
  const { findWork } = await import('./work-under-way.ts')
  const work = findWork()
  if (!work.length && performance.now() - lastKeyAt < TYPING_PAUSE_MS) work.push('typing')
  return new Intl.ListFormat(texts.language).format(
    work.map((kind) => texts.t(`work.${kind}`, { ns: 'updates' })),
  )
}
