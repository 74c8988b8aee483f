import { Folder, FolderOpen, Server } from 'lucide-react'
import { useTranslation } from 'react-i18next'

interface FolderSignProps {
  sshConnectionId?: string | undefined
  /** Of a folder that one is in. */
  isOpen?: boolean
}

/** Stands before a working folder wherever one is named: on a server, others may depend on what is done there. */
export function FolderSign({ sshConnectionId, isOpen }: FolderSignProps) {
  const { t } = useTranslation('chat')
  if (sshConnectionId) return <Server role="img" aria-label={t('composer.onServer')} />
  return isOpen ? <FolderOpen aria-hidden /> : <Folder aria-hidden />
}
