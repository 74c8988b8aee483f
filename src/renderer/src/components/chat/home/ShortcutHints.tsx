/*
 * Draws a fixed list of keyboard shortcuts with translated labels. Nothing here binds the keys, so
 * a shortcut changed where it is handled must be changed here too.
 */
import { useTranslation } from 'react-i18next'
import type { messageList } from '../../../locales/en/chat/message-list.ts'
import { Keys } from '../../ui/Keys.tsx'
import './shortcut-hints.css'

/**
 * The key string also serves as React key, so each combination may appear once.
 */
const HINTS: [keys: string, label: keyof typeof messageList][] = [
  ['Ctrl+N', 'newChat'],
  ['Ctrl+K', 'commands'],
  ['Ctrl+B', 'sidebarShortcut'],
  ['Ctrl+/', 'shortcutsShortcut'],
  ['Ctrl+,', 'settingsShortcut'],
  ['Ctrl+D', 'duplicateShortcut'],
]

export function ShortcutHints() {
  const { t } = useTranslation('chat', { keyPrefix: 'messageList' })
  return (
    <dl className="shortcut-hints">
      {HINTS.map(([keys, label]) => (
        <div key={keys}>
          <dt>
            <Keys keys={keys} />
          </dt>
          <dd>{t(label)}</dd>
        </div>
      ))}
    </dl>
  )
}
