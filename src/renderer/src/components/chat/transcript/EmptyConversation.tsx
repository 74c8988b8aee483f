/*
 * Fills the transcript while there are no messages, with a title, hints and suggestions that
 * depend on the current mode. A click on a suggestion hands its translated text to `fillComposer`.
 */
import { useTranslation } from 'react-i18next'
import { useChatStore } from '../../../stores/chat-store.ts'
import { useUIStore } from '../../../stores/ui-store.ts'
import { modes } from '../../layout/modes.ts'
import { Button } from '../../ui/Button.tsx'
import { EmptyState } from '../../ui/EmptyState.tsx'
import { fillComposer } from '../composer/composer-field.ts'
import { modeHints } from '../home/mode-hints.ts'
import { ShortcutHints } from '../home/ShortcutHints.tsx'

/** A conversation in which nothing has been said yet. */
export function EmptyConversation() {
  const { t } = useTranslation('chat', { keyPrefix: 'messageList' })
  const mode = useUIStore((state) => state.mode)
  // Selects a boolean, so that a change from one folder to another does not redraw this.
  const hasFolder = useChatStore((state) => Boolean(state.getActiveSession()?.workingFolder))
  // These are translation keys. `folderSuggestions` replace the general ones when the session has
  // a folder and the mode defines them.
  const { title, description, suggestions, folderSuggestions } = modeHints[mode]
  // A mode that is not in the list leaves the icon out.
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
      <ShortcutHints />
    </section>
  )
}
