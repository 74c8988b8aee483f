import { useTranslation } from 'react-i18next'
import type { messageList } from '../../../locales/en/chat/message-list.ts'
import { useChatStore } from '../../../stores/chat-store.ts'
import { useUIStore, type WorkMode } from '../../../stores/ui-store.ts'
import { modes } from '../../layout/modes.ts'
import { Button } from '../../ui/Button.tsx'
import { EmptyState } from '../../ui/EmptyState.tsx'
import { Keys } from '../../ui/Keys.tsx'
import { fillComposer } from '../composer-field.ts'

type TextKey = keyof typeof messageList

interface ModeHints {
  title: TextKey
  description: TextKey
  suggestions: TextKey[]
  /** Once a working folder is chosen. */
  folderSuggestions?: TextKey[]
}

const modeHints: Record<WorkMode, ModeHints> = {
  chat: {
    title: 'startConversation',
    description: 'startConversationDesc',
    suggestions: ['explainAsync', 'compareRest', 'writeRegex'],
  },
  tavrin: {
    title: 'startTavrin',
    description: 'startTavrinDesc',
    suggestions: ['reviewCodebase', 'addTests', 'refactorError'],
    folderSuggestions: ['summarizeProject', 'findBugs', 'addErrorHandling'],
  },
  code: {
    title: 'startCoding',
    description: 'startCodingDesc',
    suggestions: ['buildCli', 'createRestApi', 'writeScript'],
    folderSuggestions: ['addFeature', 'writeTestsExisting', 'optimizePerformance'],
  },
}

const SHORTCUTS: [keys: string, label: TextKey][] = [
  ['Ctrl+N', 'newChat'],
  ['Ctrl+K', 'commands'],
  ['Ctrl+B', 'sidebarShortcut'],
  ['Ctrl+/', 'shortcutsShortcut'],
  ['Ctrl+,', 'settingsShortcut'],
  ['Ctrl+D', 'duplicateShortcut'],
]

/** A conversation in which nothing has been said yet. */
export function EmptyConversation() {
  const { t } = useTranslation('chat', { keyPrefix: 'messageList' })
  const mode = useUIStore((state) => state.mode)
  const hasFolder = useChatStore((state) => Boolean(state.getActiveSession()?.workingFolder))
  const { title, description, suggestions, folderSuggestions } = modeHints[mode]
  const Icon = modes.find(({ value }) => value === mode)?.icon
  return (
    <section className="transcript-empty">
      <EmptyState
        icon={Icon && <Icon aria-hidden />}
        title={t(title)}
        description={
          <>
            {t(description)}
            {mode !== 'chat' && <p>{t('tipDropFiles')}</p>}
          </>
        }
      />
      <ul>
        {((hasFolder && folderSuggestions) || suggestions).map((key) => (
          <li key={key}>
            <Button variant="ghost" onClick={() => fillComposer(t(key))}>
              {t(key)}
            </Button>
          </li>
        ))}
      </ul>
      <dl>
        {SHORTCUTS.map(([keys, label]) => (
          <div key={keys}>
            <dt>
              <Keys keys={keys} />
            </dt>
            <dd>{t(label)}</dd>
          </div>
        ))}
      </dl>
    </section>
  )
}
