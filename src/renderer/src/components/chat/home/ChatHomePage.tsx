/*
 * Draws the start page for the current mode: a heading, proposals, the composer and, outside
 * `chat`, a dialog for the working folder. The mode and the next session's folder come from the
 * stores, so a change there redraws the page. Clicking a proposal only hands its translated text
 * to the UI store as pending insert text; nothing is sent. Sending goes through
 * `beginConversation`, which creates the session, hence the composer's `sessionId` of null.
 */
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { useChatStore } from '../../../stores/chat-store.ts'
import { useUIStore } from '../../../stores/ui-store.ts'
import { WorkingFolderDialog } from '../../folder-dialog/WorkingFolderDialog.tsx'
import { chooseFolder } from '../../folder-dialog/working-folder.ts'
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
  const { workingFolder: path, sshConnectionId } = useChatStore((state) => state.nextSession)
  // An empty path counts as no folder, even if a connection id is set.
  const folder = path ? { path, sshConnectionId } : undefined
  const [isChoosing, setChoosing] = useState(false)
  const usesFolder = mode !== 'chat'
  // Setting state while rendering makes React render again at once. Without this reset, a dialog
  // left open on a switch to `chat` would reappear on returning to a mode with folders.
  if (!usesFolder && isChoosing) setChoosing(false)
  const { title, description, suggestions, folderSuggestions } = modeHints[mode]
  // Proposals about a folder's content fit `tavrin`, where work begins with a folder; in `code` the folder may still be
  // empty.
  const proposals = (mode === 'tavrin' && folderSuggestions) || suggestions
  // Stays undefined when no entry matches the mode; the heading is then drawn without an icon.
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
        onSend={beginConversation}
      />
      <div className="ui-column">
        <ShortcutHints />
      </div>
      {usesFolder && (
        <WorkingFolderDialog
          open={isChoosing}
          onOpenChange={setChoosing}
          chosen={folder}
          onChoose={chooseFolder}
        />
      )}
    </main>
  )
}
