/*
 * Shows what opens above the page: menus, dialogs, a command palette, a popover, a tooltip, toasts
 * and notices. Buttons and menu entries set flags in the component's state, and the dialogs at the
 * end of the markup open and close by these flags. Questions work differently: `confirm` is called
 * like a function and its promise gives the answer. Toasts go through `sonner`, while notices go
 * through the `push` of the notify store.
 */
import { Copy, File, FolderOpen, Pencil, Pin, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { toast } from 'sonner'
import { Button } from '../components/ui/Button.tsx'
import { CommandGroup, CommandItem } from '../components/ui/Command.tsx'
import { CommandDialog } from '../components/ui/CommandDialog.tsx'
import { confirm } from '../components/ui/confirm.ts'
import { Dialog } from '../components/ui/Dialog.tsx'
import { Field } from '../components/ui/Field.tsx'
import { Input } from '../components/ui/Input.tsx'
import { ContextMenu, DropdownMenu } from '../components/ui/Menu.tsx'
import type { MenuEntries } from '../components/ui/menu-entries.ts'
import { Popover } from '../components/ui/Popover.tsx'
import { Tooltip } from '../components/ui/Tooltip.tsx'
import { useNotifyStore } from '../stores/notify-store.ts'
import { numbers, Row } from './Row.tsx'

/**
 * Read from the store once, when the module loads, and outside React. The component therefore
 * doesn't subscribe to the store and isn't rendered again when a notice arrives.
 */
const { push } = useNotifyStore.getState()

/**
 * Each call uses the id `download`, as does the button "Downloaded", so that all of them speak of
 * the same notice. Progress is a fraction: 0.42 belongs to the button "42 %". Null stands for a
 * download whose progress isn't known yet, as in "Preparing".
 */
const download = (progress: number | null) =>
  push('Downloading 正在下载', 'customer-portal-2031.zip', { id: 'download', progress })

export function LayerSamples() {
  // Set from two places: the entry "Rename" in the menus and the button "Dialog". Both open the
  // same dialog.
  const [isRenaming, setRenaming] = useState(false)
  // The draft lives here and not in the dialog, so Cancel closes without resetting it, and the
  // next opening shows the text as it was left.
  const [name, setName] = useState('Invoice import')
  // Keeps the error back until the first attempt to submit. From then on it stays true, and the
  // error follows the typing: it shows while the trimmed name is empty and goes with the first
  // visible character.
  const [wasChecked, setChecked] = useState(false)
  // Opens a small dialog with 40 lines, enough to make it scroll. The lines count down: number 1
  // gives version 40, number 40 gives version 1.
  const [areVersionsOpen, setVersionsOpen] = useState(false)
  const [isPaletteOpen, setPaletteOpen] = useState(false)
  // The entry that toggles this sets `keepsOpen`, so the check mark can be seen changing in the
  // open menu.
  const [showsHidden, setShowsHidden] = useState(true)
  // Holds the `value` of an option in the choice entry, `name` or `time`, not its label.
  const [order, setOrder] = useState('name')

  // Both the dropdown and the context menu get this one list, so a change of order or of hidden
  // files in one shows in the other too. It is built anew on each render, which keeps the checked
  // and chosen values current.
  const entries: MenuEntries = [
    { label: 'Rename 重命名', icon: <Pencil />, shortcut: 'F2', onSelect: () => setRenaming(true) },
    { label: 'Copy path', icon: <Copy />, onSelect: () => toast.success('Path copied') },
    { label: 'Pin', icon: <Pin />, disabled: true, onSelect: () => undefined },
    { type: 'rule' },
    {
      type: 'choice',
      label: 'Order',
      value: order,
      onValueChange: setOrder,
      options: [
        { value: 'name', label: 'By name' },
        { value: 'time', label: '按时间' },
      ],
    },
    {
      type: 'check',
      label: 'Hidden files',
      checked: showsHidden,
      keepsOpen: true,
      onCheckedChange: setShowsHidden,
    },
    {
      type: 'submenu',
      label: 'Open with',
      icon: <FolderOpen />,
      entries: [
        { label: 'Editor', icon: <File />, onSelect: () => undefined },
        { label: 'Terminal', onSelect: () => undefined },
      ],
    },
    { type: 'rule' },
    {
      label: 'Delete',
      icon: <Trash2 />,
      destructive: true,
      // The handler is asynchronous because it has to wait for the answer in the dialog before it
      // may report anything.
      onSelect: async () => {
        const agreed = await confirm({
          title: 'Delete “customer-portal-2031-final-version-for-the-board”?',
          description: 'The conversation and its 214 messages are deleted. Its files stay.',
          variant: 'destructive',
          confirmLabel: 'Delete',
        })
        // Only a yes leads to the toast. Nothing is deleted here, and "Undo" does nothing.
        if (agreed) toast('Conversation deleted', { action: { label: 'Undo', onClick: () => undefined } })
      },
    },
  ]

  // The notice "Long text" tests width and height at once: its title repeats a path of 20
  // characters 8 times, which makes 160 without a space, and its body has 40 lines. `push` is
  // called in two forms, with the type as a string or with an object of options as the third
  // argument.
  return (
    <>
      <Row title="Menus">
        <DropdownMenu entries={entries}>
          <Button>Conversation</Button>
        </DropdownMenu>
        <ContextMenu entries={entries}>
          <div className="rounded-md border border-dashed border-line-strong px-6 py-3 text-ink-faint">
            Right click here 右键单击
          </div>
        </ContextMenu>
      </Row>
      <Row title="Dialogs">
        <Button onClick={() => setRenaming(true)}>Dialog</Button>
        <Button onClick={() => setVersionsOpen(true)}>Versions</Button>
        <Button onClick={() => setPaletteOpen(true)}>Commands</Button>
        <Button
          onClick={() => void confirm({ title: '开启自动批准？', description: '所有工具调用将自动执行。' })}
        >
          Question
        </Button>
      </Row>
      <Row title="Cards">
        <Popover label="Details" trigger={<Button>Popover</Button>} className="w-70">
          <Field label="Directory">{(control) => <Input {...control} defaultValue="~/workspace" />}</Field>
        </Popover>
        <Tooltip
          content={
            <div>
              <p>Context 上下文</p>
              <p>81,204 of 200,000 tokens</p>
            </div>
          }
        >
          <Button variant="ghost">Tooltip</Button>
        </Tooltip>
      </Row>
      <Row title="Toasts">
        <Button onClick={() => toast.success('Backed up 12 sessions')}>Success</Button>
        <Button
          onClick={() =>
            toast.error('检查更新失败', {
              description: 'getaddrinfo ENOTFOUND updates.example.com\nTry again later.',
            })
          }
        >
          Error
        </Button>
        <Button
          onClick={() =>
            toast.info('Conversation deleted', {
              action: { label: 'Undo', onClick: () => undefined },
              // The notice stays, so that there is time to try it by keyboard.
              duration: Infinity,
            })
          }
        >
          With an action
        </Button>
        <Button onClick={() => toast.warning('The key ring is locked')}>Warning</Button>
        <Button onClick={() => toast.loading('Exporting…')}>Loading</Button>
      </Row>

      <Row title="Notices">
        <Button onClick={() => push('Daily order report', '7 orders are late.\n订单报告已生成。', 'success')}>
          Job
        </Button>
        <Button
          onClick={() =>
            push(`Backup of ${'/srv/customer-portal'.repeat(8)}`, numbers(40).join(' was skipped\n'), {
              type: 'warning',
              persistent: true,
              actions: [{ label: 'Try again 重试', onClick: () => undefined }],
            })
          }
        >
          Long text
        </Button>
        <Button onClick={() => download(null)}>Preparing</Button>
        <Button onClick={() => download(0.42)}>42 %</Button>
        <Button onClick={() => download(0.43)}>43 %</Button>
        <Button onClick={() => push('Downloaded', '', { id: 'download', type: 'success' })}>
          Downloaded
        </Button>
      </Row>

      <Dialog
        open={isRenaming}
        onOpenChange={setRenaming}
        title="Rename conversation 重命名会话"
        description="Its files stay where they are."
        onSubmit={() => {
          // Set on every attempt, even a good one, since the error also depends on the name being
          // empty.
          setChecked(true)
          // A name of spaces only trims to an empty string, so the dialog stays open and the field
          // shows its error. The text itself isn't trimmed in the state.
          if (name.trim()) setRenaming(false)
        }}
        footer={
          <>
            <Button onClick={() => setRenaming(false)}>Cancel</Button>
            <Button variant="primary" type="submit">
              Rename
            </Button>
          </>
        }
      >
        <Field label="Name" error={wasChecked && !name.trim() && 'A conversation needs a name.'}>
          {(control) => <Input {...control} value={name} onChange={(event) => setName(event.target.value)} />}
        </Field>
      </Dialog>
      <CommandDialog
        open={isPaletteOpen}
        onOpenChange={setPaletteOpen}
        label="Search commands"
        emptyText="No command of this name"
      >
        <CommandGroup heading="Conversation 会话">
          <CommandItem value="New conversation" icon={<Pencil />} shortcut="Ctrl+N">
            New conversation
          </CommandItem>
          <CommandItem value="Copy" icon={<Copy />} description="As Markdown">
            Copy conversation
          </CommandItem>
        </CommandGroup>
        <CommandGroup heading="Files">
          <CommandItem value="Open folder" icon={<FolderOpen />} shortcut="Ctrl+O">
            打开文件夹
          </CommandItem>
        </CommandGroup>
      </CommandDialog>
      <Dialog open={areVersionsOpen} onOpenChange={setVersionsOpen} title="Versions" size="sm">
        {numbers(40).map((number) => (
          <p key={number} className="border-b border-line py-2">
            Version {41 - number}
          </p>
        ))}
      </Dialog>
    </>
  )
}
