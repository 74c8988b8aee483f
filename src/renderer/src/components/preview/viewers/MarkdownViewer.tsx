import { createContext, type ReactNode, useContext } from 'react'
import { MermaidBlock } from '../../markdown/diagrams/MermaidBlock.tsx'
import { MarkdownContent } from '../../markdown/MarkdownContent.tsx'
import { MarkdownParts } from '../../markdown/markdown-parts.ts'
import { Picture } from '../../ui/picture/Picture.tsx'
import { FileLinkTo } from '../FileLinkTo.tsx'
import type { FileName } from '../file-name.ts'
import { useFileAddress } from '../use-file-address.ts'
import type { ViewerProps } from '../viewer-props.ts'
import { CodeEditor } from './code-editor.ts'
import { findLinkedPath } from './linked-path.ts'

export function MarkdownViewer(props: ViewerProps) {
  if (props.viewMode === 'code') return <CodeEditor {...props} />
  return (
    <MarkdownFile value={props}>
      <MarkdownParts value={PARTS}>
        <div className="preview-document">
          <MarkdownContent text={String(props.content)} />
        </div>
      </MarkdownParts>
    </MarkdownFile>
  )
}

const MarkdownFile = createContext<FileName>({ filePath: '' })

const PARTS = { Picture: FilePicture, FileLink, Diagram: MermaidBlock }

/** A picture that lies beside the text. */
function FilePicture({ address, name }: { address: string; name: string }) {
  const { filePath, sshConnectionId } = useContext(MarkdownFile)
  const path = findLinkedPath(address, filePath)
  return path ? <LocalPicture filePath={path} sshConnectionId={sshConnectionId} name={name} /> : name
}

function FileLink({ address, children }: { address: string; children?: ReactNode }) {
  return (
    <FileLinkTo address={address} from={useContext(MarkdownFile)}>
      {children}
    </FileLinkTo>
  )
}

function LocalPicture({ name, ...file }: FileName & { name: string }) {
  const { address } = useFileAddress(file)
  const path = file.sshConnectionId ? undefined : file.filePath
  return <Picture address={address} name={name} title={file.filePath} path={path} />
}
