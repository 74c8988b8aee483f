/*
 * A button around a found path that hands it to the UI store as text to insert, after `pathFrom`
 * has combined it with the session's working folder.
 */
import type { ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { pathFrom } from '../../../base/ipc/fs-path.ts'
import { useChatStore } from '../../../stores/chat-store.ts'
import { useUIStore } from '../../../stores/ui-store.ts'
import { classNames } from '../../ui/class-names.ts'

export interface InsertPathButtonProps {
  path: string
  className?: string
  children: ReactNode
}

/** Puts a path that a tool has found into the message that the user is writing. */
export function InsertPathButton({ path, className, children }: InsertPathButtonProps) {
  const { t } = useTranslation('chat')
  return (
    <button
      type="button"
      className={classNames('output-path', className)}
      title={t('toolCall.clickToInsert', { path })}
      onClick={() => {
        // Both stores are read at the click and not subscribed to, so long lists of these buttons
        // are not redrawn when a session changes.
        const folder = useChatStore.getState().getActiveSession()?.workingFolder
        useUIStore.getState().setPendingInsertText(pathFrom(folder, path))
      }}
    >
      {children}
    </button>
  )
}
