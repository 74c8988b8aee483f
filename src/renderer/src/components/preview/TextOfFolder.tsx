import { createContext, type ReactNode, useContext, useMemo } from 'react'
import { useUIStore } from '../../stores/ui-store.ts'
import { MarkdownContent } from '../markdown/MarkdownContent.tsx'
import { MarkdownParts } from '../markdown/markdown-parts.ts'
import { FileLinkTo } from './FileLinkTo.tsx'

interface Place {
  folder: string
  onOpen?: (() => void) | undefined
}

const TextPlace = createContext<Place>({ folder: '' })
const PARTS = { FileLink }

/** What an agent has written of its work in a folder of this machine: its links lead to the files there. */
export function TextOfFolder({ text, folder, onOpen }: Place & { text: string }) {
  return (
    <TextPlace value={useMemo(() => ({ folder, onOpen }), [folder, onOpen])}>
      <MarkdownParts value={PARTS}>
        <MarkdownContent text={text} />
      </MarkdownParts>
    </TextPlace>
  )
}

function FileLink({ address, children }: { address: string; children?: ReactNode }) {
  const { folder, onOpen } = useContext(TextPlace)
  const open = () => {
    // Files only show beside conversations, and this text may be on another page.
    useUIStore.getState().navigateToSession()
    onOpen?.()
  }
  return (
    <FileLinkTo address={address} from={{ filePath: `${folder}/` }} onOpen={open}>
      {children}
    </FileLinkTo>
  )
}
