import { ServerOff } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { EmptyState } from '../../ui/EmptyState.tsx'

interface SshFilesPanelProps {
  connectionId: string
  /** May be empty: then the home folder there is meant. */
  rootPath: string
}

/** The working folder on another machine. Nothing connects to one yet, and the files of this one would mislead. */
export function SshFilesPanel({ rootPath }: SshFilesPanelProps) {
  const { t } = useTranslation('tavrin')
  return (
    <EmptyState
      icon={<ServerOff aria-hidden />}
      title={t('fileTree.remoteUnreachable')}
      description={rootPath}
    />
  )
}
