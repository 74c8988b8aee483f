import { FolderOpen, Plus, Settings, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { Button, IconButton } from '../components/ui/Button.tsx'
import { Dialog } from '../components/ui/Dialog.tsx'
import { Input } from '../components/ui/Input.tsx'
import { Select } from '../components/ui/Select.tsx'
import { Textarea } from '../components/ui/Textarea.tsx'

export function Sample() {
  const [open, setOpen] = useState(false)
  const [value, setValue] = useState('a')
  return (
    <main className="flex h-full flex-col gap-4 overflow-auto p-6">
      <div className="flex gap-2">
        <Button variant="primary" icon={<Plus />}>
          New 新建会话
        </Button>
        <Button icon={<FolderOpen />} onClick={() => setOpen(true)}>
          Open folder
        </Button>
        <Button variant="ghost">Ghost</Button>
        <Button variant="destructive" icon={<Trash2 />}>
          Delete
        </Button>
        <Button busy>Saving</Button>
        <Button disabled>Disabled</Button>
        <IconButton label="Settings" icon={<Settings />} shortcut="Ctrl+," />
      </div>
      <Input aria-label="Name" placeholder="Name 名称" className="w-60" />
      <Textarea aria-label="Text" placeholder="Write…" className="w-80" />
      <Select
        aria-label="Letter"
        className="w-60"
        value={value}
        onValueChange={setValue}
        options={[
          { value: 'a', label: 'First' },
          {
            heading: 'Others',
            options: [{ value: 'b', label: 'Second 第二', description: 'With a description' }],
          },
        ]}
      />
      <Dialog
        open={open}
        onOpenChange={setOpen}
        title="Rename conversation"
        description="Its files stay where they are."
        onSubmit={() => setOpen(false)}
        footer={
          <>
            <Button onClick={() => setOpen(false)}>Cancel</Button>
            <Button variant="primary" type="submit">
              Rename
            </Button>
          </>
        }
      >
        <Input aria-label="Name" />
      </Dialog>
    </main>
  )
}
