import { ipcClient } from '../../base/ipc/ipc-client.ts'
import { texts } from '../../locales/texts.ts'
import { confirm } from '../ui/confirm.ts'

/** A start step. The host wants this question asked where closing the window is the user's only way to quit. */
export function askBeforeExit(): () => void {
  let isAsking = false
  return ipcClient.on('MainWindow.closeRequested', async () => {
    if (isAsking) return
    isAsking = true
    const wantsExit = await confirm({
      title: texts.t('exit.title', { ns: 'updates' }),
      description: texts.t('exit.description', { ns: 'updates' }),
      confirmLabel: texts.t('exit.exit', { ns: 'updates' }),
      cancelLabel: texts.t('exit.keepWorking', { ns: 'updates' }),
    })
    isAsking = false
    await ipcClient.invoke(wantsExit ? 'MainWindow.quit' : 'MainWindow.minimize')
  })
}
