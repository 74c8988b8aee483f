import { Link } from 'lucide-react'
import { useEffect } from 'react'
import { useTranslation } from 'react-i18next'
import { findProjectMemory, loadProjectMemory } from '../../../lib/agent/prompt/memory-files.ts'
import { followLink, useUnfollowedLink } from '../../../stores/outward-links.ts'
import type { WorkingFolder } from '../../folder-dialog/working-folder.ts'
import { Notice } from '../../ui/Notice.tsx'

/**
 * Shows when the folder's AGENTS.md is a link to a file outside. Agents read it only once the user has allowed that file.
 */
export function LinkedMemoryNotice({ folder: { path, sshConnectionId } }: { folder: WorkingFolder }) {
  const { t } = useTranslation('chat', { keyPrefix: 'input' })
  const memory = { path: findProjectMemory(path, sshConnectionId).path, sshConnectionId }
  const target = useUnfollowedLink(memory)
  useEffect(() => {
    // On this machine only: looking at a folder is no reason to connect to its server. There, the file is read once the user
    // writes.
    if (!sshConnectionId) void loadProjectMemory({ workingFolder: path })
  }, [path, sshConnectionId])
  if (!target) return null
  return (
    <Notice tone="warning" icon={<Link aria-hidden />} onClick={() => followLink(memory, target)}>
      {t('linkedMemory', { target })}
    </Notice>
  )
}
