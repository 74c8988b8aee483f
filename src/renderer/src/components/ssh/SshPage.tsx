/*
 * Lays out the page of the servers: a header with the way back to the conversations, and below it
 * the connection list or the workspace with its tabs. Both views stay mounted and only swap the
 * hidden attribute, so going back to the list unmounts no terminal. Which one shows follows from
 * activeTabId in the store: null stands for the list.
 */
import { ArrowLeft, LayoutList, Monitor } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { useSshStore } from '../../stores/ssh-store.ts'
import { useUIStore } from '../../stores/ui-store.ts'
import { Button, IconButton } from '../ui/Button.tsx'
import { ConnectionList } from './connections/ConnectionList.tsx'
import './ssh.css'
import { UploadsButton } from './uploads/UploadsButton.tsx'
import { Workspace } from './Workspace.tsx'

/** Servers and what goes on there. While another page is open it lives on, with its terminals. */
export function SshPage() {
  const { t } = useTranslation(['ssh', 'layout'])
  const isAtWork = useSshStore(({ activeTabId }) => activeTabId !== null)
  // Taken without a subscription: the function is only called on a click and nothing drawn depends
  // on it.
  const { setActiveTab } = useSshStore.getState()
  return (
    <main className="ui-page machines">
      <header>
        <IconButton
          label={t('layout:navRail.conversations')}
          icon={<ArrowLeft />}
          onClick={useUIStore.getState().closeSshPage}
        />
        <h1>
          <Monitor aria-hidden />
          {t('title')}
        </h1>
        {isAtWork && (
          <>
            <hr />
            <Button
              variant="ghost"
              title={t('list.allConnections')}
              icon={<LayoutList aria-hidden />}
              onClick={() => setActiveTab(null)}
            >
              {t('list.backToList')}
            </Button>
          </>
        )}
        <span className="flex-1" />
        <UploadsButton />
      </header>
      <div hidden={isAtWork} className="machines-view">
        <ConnectionList />
      </div>
      <div hidden={!isAtWork} className="machines-view">
        <Workspace />
      </div>
    </main>
  )
}
