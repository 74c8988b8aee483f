import { ipcClient } from '../../base/ipc/ipc-client.ts'
import { texts } from '../../locales/texts.ts'

/** A start step. The host draws the menu, and only the page speaks the user's language. */
export function nameTrayMenu(): () => void {
  const tell = () => {
    const names = {
      show: texts.t('titleBar.showWindow', { ns: 'layout' }),
      exit: texts.t('exit.exit', { ns: 'updates' }),
    }
    ipcClient
      .invoke('MainWindow.nameTrayMenu', names)
      .catch((error) => console.error('[App] The tray menu keeps its names:', error))
  }
  tell()
  texts.on('languageChanged', tell)
  return () => texts.off('languageChanged', tell)
}
