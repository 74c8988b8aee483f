import type { ReactNode } from 'react'
import { useChatStore } from '../../../stores/chat-store.ts'
import { FileLinkTo } from '../../preview/FileLinkTo.tsx'

/** To a file of the conversation's folder, as a model names what it has made. */
export function AnswerFileLink({ address, children }: { address: string; children?: ReactNode }) {
  const folder = useChatStore((state) => state.getActiveSession()?.workingFolder)
  const sshConnectionId = useChatStore((state) => state.getActiveSession()?.sshConnectionId)
  const answer = { filePath: folder ? `${folder}/` : '', sshConnectionId }
  return (
    <FileLinkTo address={address} from={answer}>
      {children}
    </FileLinkTo>
  )
}
