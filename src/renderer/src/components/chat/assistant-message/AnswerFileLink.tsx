import type { ReactNode } from 'react'
import { findChatFolder } from '../../../lib/bots/caller.ts'
import { useChatStore } from '../../../stores/chat-store.ts'
import { FileLinkTo } from '../../preview/FileLinkTo.tsx'

interface AnswerFileLinkProps {
  address: string
  children?: ReactNode
}

/**
 * A link to a file. A relative address counts from the conversation's folder, as models name the files that they have made.
 */
export function AnswerFileLink({ address, children }: AnswerFileLinkProps) {
  const folder = useChatStore((state) => state.getActiveSession()?.workingFolder)
  const sshConnectionId = useChatStore((state) => state.getActiveSession()?.sshConnectionId)
  const answer = { filePath: folder ? `${folder}/` : '', sshConnectionId }
  return (
    <FileLinkTo address={address} from={answer}>
      {children}
    </FileLinkTo>
  )
}

/** A link to a file in an answer to a bot's chat, whose files lie in the folder of the chat. */
export function ChatFileLink({ address, children }: AnswerFileLinkProps) {
  const folder = useChatStore((state) => {
    const session = state.getActiveSession()
    return session && (findChatFolder(session) ?? session.workingFolder)
  })
  return (
    <FileLinkTo address={address} from={{ filePath: folder ? `${folder}/` : '' }}>
      {children}
    </FileLinkTo>
  )
}
