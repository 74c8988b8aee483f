import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { useUIStore } from '../../../stores/ui-store.ts'
import { WorkingFolderDialog } from '../../folder-dialog/WorkingFolderDialog.tsx'
import type { WorkingFolder } from '../../folder-dialog/working-folder.ts'
import { ModeSwitcher } from '../../layout/ModeSwitcher.tsx'
import { modes } from '../../layout/modes.ts'
import { InputArea } from '../composer/InputArea.tsx'
import { beginConversation } from './begin-conversation.ts'
import { modeHints } from './mode-hints.ts'
import './home.css'
import { ShortcutHints } from './ShortcutHints.tsx'

/** The page of a conversation that has not begun. */
export function ChatHomePage() {
  const { t } = useTranslation('chat', { keyPrefix: 'messageList' })
  const mode = useUIStore((state) => state.mode)
  const [folder, setFolder] = useState<WorkingFolder>()
  const [isChoosing, setChoosing] = useState(false)
  const usesFolder = mode !== 'chat'
  // Whoever has left the working modes begins there anew.
  if (!usesFolder && (folder || isChoosing)) {
    setFolder(undefined)
    setChoosing(false)
  }
  const { title, description, suggestions, folderSuggestions } = modeHints[mode]
  // In "tavrin" mode a folder comes first; "code" may begin with an empty one.
  const proposals = (mode === 'tavrin' && folderSuggestions) || suggestions
  const Icon = modes.find(({ value }) => value === mode)?.icon

  return (
    <main className="ui-conversation home">
      <div className="ui-column">
        <ModeSwitcher />
      </div>
      <div className="ui-column">
        <header>
          {Icon && <Icon aria-hidden />}
          <h1>{t(title)}</h1>
          <p>{t(description)}</p>
        </header>
      </div>
      <div className="ui-column">
        <ul>
          {proposals.map((key) => (
            <li key={key}>
              <button type="button" onClick={() => useUIStore.getState().setPendingInsertText(t(key))}>
                {t(key)}
              </button>
            </li>
          ))}
        </ul>
      </div>
      <InputArea
        sessionId={null}
        workingFolder={folder}
        onSelectFolder={usesFolder ? () => setChoosing(true) : undefined}
        onSend={(text, images) => beginConversation(text, images, folder)}
      />
      <div className="ui-column">
        <ShortcutHints />
      </div>
      {usesFolder && (
        <WorkingFolderDialog
          open={isChoosing}
          onOpenChange={setChoosing}
          chosen={folder}
          onChoose={setFolder}
        />
      )}
    </main>
  )
}
