/** What the agent of the conversation works with, and how much it has used. */
import { Database } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { useChatStore } from '../../../stores/chat-store.ts'
import { EmptyState } from '../../ui/EmptyState.tsx'
import { useSessionId } from '../session-state.ts'
import { FolderSection } from './FolderSection.tsx'
import { SessionInfo } from './SessionInfo.tsx'

/**
 * The folder section stands here in each case, since it also offers the choice of a folder. The
 * facts need a session id, and their key mounts them anew for another conversation, so no
 * half-typed state carries over. A folder alone is enough to keep the empty note away.
 */
export function ContextPanel() {
  const { t } = useTranslation('tavrin')
  const sessionId = useSessionId()
  const folder = useChatStore((state) => state.getActiveSession()?.workingFolder)
  return (
    <>
      <FolderSection />
      {sessionId && <SessionInfo key={sessionId} sessionId={sessionId} />}
      {!sessionId && !folder && (
        <EmptyState
          icon={<Database />}
          title={t('context.noContext')}
          description={t('context.noContextDesc')}
        />
      )}
    </>
  )
}
