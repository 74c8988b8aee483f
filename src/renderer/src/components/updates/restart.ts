/**
 * The restart into a version that has arrived. While it would cut anything off, the user says when it comes. That choice
 * stands on the screen for as long as it holds, outlives a reload, and is taken back with its notice.
 */
import { ipcClient } from '../../base/ipc/ipc-client.ts'
import { texts } from '../../locales/texts.ts'
import { useNotifyStore } from '../../stores/notify-store.ts'
import { UPDATE_NOTICE as id, t } from './notice.ts'

/** An agent that has just ended may begin with the next message that waits for it. */
const LOOK_AGAIN_MS = 2000
/** Nobody is interrupted in the middle of a word. */
const TYPING_PAUSE_MS = 5000
/** The version that was chosen to come when everything is done. */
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

/** Comes at once only if the user `expects` it. */
export async function restartInto(version: string, expects: boolean): Promise<void> {
  if (!waiting && sessionStorage.getItem(CHOICE) === version) return waitForWork(version)
  // Whoever asks for it once more is asked once more, and may have changed their mind.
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

/** In words; empty when a restart would cut nothing off. */
async function nameWork(): Promise<string> {
  // Whoever never updates need not load what looks into every corner of the window.
  const { findWork } = await import('./work-under-way.ts')
  const work = findWork()
  if (!work.length && performance.now() - lastKeyAt < TYPING_PAUSE_MS) work.push('typing')
  return new Intl.ListFormat(texts.language).format(
    work.map((kind) => texts.t(`work.${kind}`, { ns: 'updates' })),
  )
}
