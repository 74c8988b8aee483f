import { useState } from 'react'
import { toast } from 'sonner'
import type { FileDialog as Request } from '#shared/services/dialogs.ts'
import { FileDialog } from '../components/dialogs/FileDialog.tsx'
import { Button } from '../components/ui/Button.tsx'
import { Row } from './Row.tsx'

const REQUESTS: Request[] = [
  { id: 'folder', kind: 'folder' },
  {
    id: 'open',
    kind: 'open',
    filters: [
      { name: 'Pictures 图片', extensions: ['png', 'jpg', 'webp'] },
      { name: 'All files', extensions: ['*'] },
    ],
  },
  { id: 'save', kind: 'save', defaultPath: 'diagram.png', filters: [{ name: 'PNG', extensions: ['png'] }] },
]

/** Needs the host: open the page at the address that `npm run dev` prints. */
export function FileSamples() {
  const [request, setRequest] = useState<Request>()
  const [isOpen, setOpen] = useState(false)
  return (
    <Row title="File dialogs">
      {REQUESTS.map((next) => (
        <Button
          key={next.id}
          onClick={() => {
            setRequest({ ...next, id: crypto.randomUUID() })
            setOpen(true)
          }}
        >
          {next.kind}
        </Button>
      ))}
      {request && (
        <FileDialog
          key={request.id}
          request={request}
          open={isOpen}
          onAnswer={(path) => {
            setOpen(false)
            toast(path ?? 'Declined')
          }}
        />
      )}
    </Row>
  )
}
