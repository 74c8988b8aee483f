/*
 * Shows a Markdown file as formatted text, or hands it to the code editor when the view mode is
 * `code`. The file's path and connection travel down through a context, because the renderers in
 * PARTS get only an address and a name or children from the Markdown. With that context they
 * resolve relative addresses against the file's own folder.
 */
import { createContext, type ReactNode, useContext, useEffect, useRef } from 'react'
import { useUIStore } from '../../../stores/ui-store.ts'
import { MermaidBlock } from '../../markdown/diagrams/MermaidBlock.tsx'
import { goToHeading } from '../../markdown/go-to-heading.ts'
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
  const room = useRef<HTMLDivElement>(null)
  // Each click on a link makes a new object, so that clicking the same link again leads to its heading again.
  const opened = useUIStore((state) => state.previewPanelState)
  // Runs once the text is in the page, since goToHeading needs the rendered element. In code mode
  // `room` is empty and nothing happens. Only a new `opened` sets it off, so edits to the text do
  // not move the reader.
  useEffect(() => {
    const text = room.current?.firstElementChild
    if (text && opened?.heading) goToHeading(text, opened.heading)
  }, [opened])

  // Has to stay below the hooks, which React expects in the same order in both modes.
  if (props.viewMode === 'code') return <CodeEditor {...props} />
  return (
    <MarkdownFile value={props}>
      <MarkdownParts value={PARTS}>
        <div ref={room} className="preview-document">
          <MarkdownContent text={String(props.content)} />
        </div>
      </MarkdownParts>
    </MarkdownFile>
  )
}

const MarkdownFile = createContext<FileName>({ filePath: '' })

/**
 * Made once outside the component: a new object on each render would make everything that reads
 * this context render again.
 */
const PARTS = { Picture: FilePicture, FileLink, Diagram: MermaidBlock }

/** A picture whose file the text names. */
function FilePicture({ address, name }: { address: string; name: string }) {
  const { filePath, sshConnectionId } = useContext(MarkdownFile)
  const path = findLinkedPath(address, filePath)
  // Without a path that may be opened, the picture's name stands in its place as text.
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
  // A path on another machine would mean a different file here, so Picture gets one for local
  // files only.
  const path = file.sshConnectionId ? undefined : file.filePath
  return <Picture address={address} name={name} title={file.filePath} path={path} />
}
