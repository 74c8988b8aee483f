/*
 * Fills the space of a remote file list while there is none: with a spinner as long as no failure
 * is given, otherwise with an alert that holds the reason and at most one button. The failure code
 * picks that button: none for a deleted connection, editing for sign-in trouble, another attempt
 * for the rest. Editing opens the connection form next to the alert, and closing the form only
 * clears the local state here.
 */
import { Pencil, RotateCw, Unplug } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { Failed } from '#shared/answers.ts'
import type { SshConnection, SshFailureCode } from '#shared/services/ssh.ts'
import { addressOf } from '#shared/ssh-address.ts'
import { isConnectionFailure } from '../../locales/connection-failure.ts'
import { useSshStore } from '../../stores/ssh-store.ts'
import { folderFailure } from '../dialogs/folder-failure.ts'
import { Button } from '../ui/Button.tsx'
import { EmptyState } from '../ui/EmptyState.tsx'
import { Spinner } from '../ui/Spinner.tsx'
import { ConnectionForm } from './connections/ConnectionForm.tsx'

/** Failures that only a change of the connection can mend. */
const NEED_EDITING = new Set<string | undefined>([
  'SIGN_IN_MISSING',
  'SIGN_IN_REFUSED',
  'SIGN_IN_OTHER',
  'KEY_UNREADABLE',
  'KEY_LOCKED',
] satisfies SshFailureCode[])

/** Stands in the place of the files until they are listed: says what is being done, or why there is no list. */
export function FirstLook({
  connectionId,
  failed,
  onRetry,
}: {
  connectionId: string
  failed: Failed | undefined
  onRetry(): void
}) {
  const { t } = useTranslation(['ssh', 'common'])
  // Undefined once the connection has left the store. The spinner then shows no address, and a
  // code such as KEY_LOCKED gets the retry button, as there is nothing to put into the form.
  const connection = useSshStore(({ connections }) => connections.find(({ id }) => id === connectionId))
  // The object around the connection is new with each click, which is how the form tells one
  // opening from the next.
  const [editing, setEditing] = useState<{ item: SshConnection }>()
  if (!failed) {
    return (
      <EmptyState
        className="remote-first-look"
        icon={<Spinner className="size-6" />}
        title={t('connecting')}
        description={connection && addressOf(connection)}
      />
    )
  }
  // Touches the wording only: the button calls onRetry whether it speaks of reconnecting or of
  // trying again.
  const isUnconnected = isConnectionFailure(failed.code)
  return (
    <div role="alert" className="remote-first-look">
      <EmptyState
        icon={<Unplug aria-hidden className="text-danger!" />}
        title={t(isUnconnected ? 'connectionFailed' : 'fileExplorer.error')}
        description={<span className="wrap-anywhere">{folderFailure(failed)}</span>}
        action={
          // A connection that has been deleted cannot come back.
          failed.code !== 'NO_CONNECTION' &&
          (connection && NEED_EDITING.has(failed.code) ? (
            <Button icon={<Pencil aria-hidden />} onClick={() => setEditing({ item: connection })}>
              {t('editConnection')}
            </Button>
          ) : (
            <Button icon={<RotateCw aria-hidden />} onClick={onRetry}>
              {t(isUnconnected ? 'terminal.reconnect' : 'common:action.retry')}
            </Button>
          ))
        }
      />
      <ConnectionForm editing={editing} group={null} onClose={() => setEditing(undefined)} />
    </div>
  )
}
