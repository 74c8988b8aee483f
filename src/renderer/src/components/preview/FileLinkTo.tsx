/*
 * Draws a link found in a file's text as a button that opens its target over the same SSH
 * connection as that file.
 */
import type { ReactNode } from 'react'
import { useUIStore } from '../../stores/ui-store.ts'
import type { FileName } from './file-name.ts'
import { findLinkedPath, findLinkedPlace } from './viewers/linked-path.ts'

interface FileLinkToProps {
  address: string
  /** The text that holds the link. */
  from: FileName
  onOpen?: () => void
  children?: ReactNode
}

/** Opens the file beside the conversation. */
export function FileLinkTo({
  address,
  from: { filePath, sshConnectionId },
  onOpen,
  children,
}: FileLinkToProps) {
  const path = findLinkedPath(address, filePath)
  // Without a path there is nothing to open, so the text stays plain and the address shows as its
  // tooltip.
  if (!path) return <span title={address}>{children}</span>
  const open = () => {
    useUIStore.getState().openFilePreview(path, undefined, sshConnectionId, findLinkedPlace(address))
    onOpen?.()
  }
  return (
    <button type="button" className="prose-link" title={path} onClick={open}>
      {children}
    </button>
  )
}
