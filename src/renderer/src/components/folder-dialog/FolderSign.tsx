import { Folder, FolderOpen, Server } from 'lucide-react'
import { useTranslation } from 'react-i18next'

interface FolderSignProps {
  sshConnectionId?: string | undefined
  /** Draws an open folder, for the one that is in use. */
  isOpen?: boolean
}

/**
 * The icon before a working folder's name. It tells folders on a server from local ones, since a change there may affect
 * others.
 */
export function FolderSign({ sshConnectionId, isOpen }: FolderSignProps) {
  const { t } = useTranslation('chat')
  if (sshConnectionId) return <Server role="img" aria-label={t('composer.onServer')} />
  return isOpen ? <FolderOpen aria-hidden /> : <Folder aria-hidden />
}
