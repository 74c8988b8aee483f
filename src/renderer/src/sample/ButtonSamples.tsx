/*
 * Shows the buttons in their sizes, variants and states, then the toolbar, the segmented control
 * and the key hints. Most of it is fixed; two pieces of state make the Bold button and the mode
 * selection respond to clicks. Labels in Chinese and English stand side by side, so both scripts
 * can be compared at the same size.
 */
import {
  AlignLeft,
  Bold,
  Copy,
  Ellipsis,
  FolderOpen,
  Italic,
  ListFilter,
  Plus,
  Settings,
  Square,
  Trash2,
} from 'lucide-react'
import { useState } from 'react'
import { Button, IconButton } from '../components/ui/Button.tsx'
import { Keys } from '../components/ui/Keys.tsx'
import { SegmentedControl } from '../components/ui/RadioGroup.tsx'
import { Toolbar } from '../components/ui/Toolbar.tsx'
import { Row } from './Row.tsx'

/**
 * as const keeps the entries as literal types instead of string, so they can be passed on as a
 * variant. The size rows and the row of busy and disabled buttons both run over this list, so a
 * variant added here appears in each of them.
 */
const VARIANTS = ['primary', 'secondary', 'ghost', 'stop', 'destructive'] as const

export function ButtonSamples() {
  // Has to equal the value of one of the options below, or no segment is selected at the start.
  const [mode, setMode] = useState('code')
  // Starts as true, so the pressed look is visible without a click.
  const [isPressed, setPressed] = useState(true)
  // The size rows hold nine buttons each: five variants, one with icon and text, and three with an
  // icon alone. In Ctrl++ the plus is both the separator and the key. The long path sits in a
  // narrow box to show how a button copes with a name wider than its space.
  return (
    <>
      {(['sm', 'md', 'lg'] as const).map((size) => (
        <Row key={size} title={`Size ${size}`}>
          {VARIANTS.map((variant) => (
            <Button key={variant} size={size} variant={variant}>
              {variant === 'secondary' ? '打开文件夹' : `Send ${variant}`}
            </Button>
          ))}
          <Button size={size} icon={<Plus />}>
            New conversation 新建会话
          </Button>
          <IconButton size={size} label="Copy" icon={<Copy />} />
          <IconButton size={size} variant="secondary" label="More" icon={<Ellipsis />} />
          <IconButton size={size} variant="primary" label="Stop" icon={<Square />} />
        </Row>
      ))}
      <Row title="Busy and disabled">
        {VARIANTS.map((variant) => (
          <Button key={variant} variant={variant} busy>
            Saving
          </Button>
        ))}
        {VARIANTS.map((variant) => (
          <Button key={variant} variant={variant} icon={<Trash2 />} disabled>
            Delete
          </Button>
        ))}
      </Row>
      <Row title="Toolbar: one stop of the Tab key">
        <Toolbar label="Text">
          <IconButton
            label="Bold"
            shortcut="Ctrl+B"
            icon={<Bold />}
            aria-pressed={isPressed}
            onClick={() => setPressed(!isPressed)}
          />
          <IconButton label="Italic" shortcut="Ctrl+I" icon={<Italic />} />
          <hr />
          <IconButton label="Align" icon={<AlignLeft />} />
          <IconButton label="Filter" icon={<ListFilter />} disabled />
          <IconButton label="Settings" shortcut="Ctrl+," icon={<Settings />} />
        </Toolbar>
      </Row>
      <Row title="Segments and keys">
        <SegmentedControl
          aria-label="Mode"
          value={mode}
          onValueChange={setMode}
          options={[
            { value: 'chat', label: 'Chat' },
            { value: 'create', label: '创作' },
            { value: 'code', label: 'Code', icon: <FolderOpen /> },
            { value: 'none', label: 'Disabled', disabled: true },
          ]}
        />
        <Keys keys="Ctrl+Shift+P" />
        <Keys keys="Ctrl++" />
      </Row>
      <Row title="A name that is too long">
        <div className="w-70 border border-line p-2">
          <Button icon={<FolderOpen />}>
            /home/maria/projects/customer-portal-2031/src/components/invoice/InvoiceLineEditor.tsx
          </Button>
        </div>
      </Row>
    </>
  )
}
