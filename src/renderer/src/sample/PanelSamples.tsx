/*
 * Shows the parts that side panels are built from: rows of a list, a header with tabs, notices, a
 * plate for code and a form. Two pieces of state make it react: the chosen row and the open tab.
 * Rows get their share of that state through `choose`, the tabs directly. The rest is fixed text,
 * and many buttons have no handler, since only their look matters here.
 */
import {
  Bot,
  CircleCheck,
  ClipboardList,
  Clock,
  Copy,
  Eye,
  FileCode,
  FileOutput,
  FilePen,
  Folder,
  HardDrive,
  ListChecks,
  Mail,
  ReceiptText,
  X,
} from 'lucide-react'
import { useState } from 'react'
import { Button, IconButton } from '../components/ui/Button.tsx'
import { EmptyState } from '../components/ui/EmptyState.tsx'
import { Field } from '../components/ui/Field.tsx'
import { Input } from '../components/ui/Input.tsx'
import { ListRow } from '../components/ui/ListRow.tsx'
import { Notice } from '../components/ui/Notice.tsx'
import { PanelCaption, PanelHeader } from '../components/ui/PanelHeader.tsx'
import { PanelTab, PanelTabs } from '../components/ui/PanelTabs.tsx'
import { Plate } from '../components/ui/Plate.tsx'
import { Spinner } from '../components/ui/Spinner.tsx'

export function PanelSamples() {
  // The number of the chosen row, 0 to 3 by the calls below. Row 1 is chosen at first, which puts
  // the highlight on the row with the spinner and the long mixed title.
  const [current, setCurrent] = useState(1)
  // Has to match the `value` of a tab. `steps` shows the empty state; any other value shows the
  // list of files, so "Artifacts" and "Cron" share one body.
  const [tab, setTab] = useState('steps')
  // Builds the two props that make a row selectable, to be spread into it. With `current` at 1,
  // `choose(1)` gives `isCurrent: true` and `choose(2)` gives false; a click on row 2 sets
  // `current` to 2 and turns both around. Each row needs its own number, or two would light up
  // together. The row that holds an input for its title gets none of this, so it can be edited
  // without being chosen.
  const choose = (row: number) => ({ isCurrent: current === row, onChoose: () => setCurrent(row) })
  // The grid has four cells: the list, the panel, the notices and the form. In the panel, the file
  // path sits in a `bdi`, which keeps its direction apart from that of the text around it, so
  // slashes and dots stay in their place. The first notice is clickable as a whole, whereas the
  // second carries its own button in `action`. The form stands in a container of its own, so that
  // its layout can answer to the width of that cell and not to the window.
  return (
    <div className="grid grid-cols-2 gap-6">
      <div className="bg-sunken p-2">
        <ListRow {...choose(0)} icon={<HardDrive />} title="Move nightly backups" end="113" />
        <ListRow
          {...choose(1)}
          icon={<ReceiptText />}
          title="Reminders sent twice 重复的催款函"
          end={
            <>
              <Spinner className="size-3.5" />8
            </>
          }
        />
        <ListRow
          {...choose(2)}
          icon={<Mail />}
          title="Mail templates: dark mode"
          description={
            <>
              …not every <mark>reminder</mark> has a plain text part
            </>
          }
          end="39"
        />
        <ListRow icon={<Mail />} title={<Input aria-label="Title" defaultValue="Load test" />} />
        <ListRow {...choose(3)} isOff icon={<Bot />} title="Switched off" />
      </div>
      <div className="flex flex-col border border-line bg-sunken">
        <PanelHeader icon={<Bot />} title="SubAgent">
          <IconButton label="Close panel" icon={<X />} />
        </PanelHeader>
        <PanelTabs
          label="Panel"
          value={tab}
          onValueChange={setTab}
          tabs={
            <>
              <PanelTab value="steps" label="Steps" icon={<ListChecks />} />
              <PanelTab value="files" label="Artifacts" icon={<FileOutput />} count={4} />
              <PanelTab value="cron" label="Cron" icon={<Clock />} count={2} />
            </>
          }
        >
          {tab === 'steps' ? (
            <EmptyState
              icon={<ListChecks />}
              title="No tasks yet"
              description="Tasks will appear here when the assistant creates a plan"
            />
          ) : (
            <>
              <PanelCaption title="Modified Files" />
              <div className="px-1.5 pb-2">
                <ListRow
                  onChoose={() => undefined}
                  tone="warning"
                  icon={<FilePen />}
                  title="发票通知.zh.hbs"
                  description={
                    <span className="path block">
                      <bdi>~/projects/harbor-billing/src/mail/templates/发票通知.zh.hbs</bdi>
                    </span>
                  }
                  end={<CircleCheck className="text-success" />}
                  actions={
                    <span className="under-pointer">
                      <IconButton label="Preview" size="sm" icon={<Eye />} />
                      <IconButton label="Copy path" size="sm" icon={<Copy />} />
                    </span>
                  }
                />
              </div>
              <PanelCaption title="Preview" isRuled />
            </>
          )}
        </PanelTabs>
      </div>
      <div className="flex flex-col gap-2">
        <Notice tone="warning" icon={<Folder />} onClick={() => undefined}>
          Please select a working folder first. Click here to select.
        </Notice>
        <Notice
          tone="accent"
          icon={<ClipboardList />}
          action={
            <Button variant="ghost" size="sm">
              Exit Plan Mode
            </Button>
          }
        >
          Plan Mode — exploring codebase, no file changes
        </Notice>
        <Plate
          icon={<FileCode />}
          title="reminders/催款函.ts"
          facts="typescript · 2 lines"
          actions={<IconButton label="Copy" size="sm" icon={<Copy />} />}
        >
          <pre className="px-3 pb-2">{'export const days = [7, 14, 30]'}</pre>
        </Plate>
      </div>
      <div className="@container">
        <div className="ui-form">
          <Field label="API Key" description="Custom endpoint for proxy or third-party services">
            {(control) => <Input {...control} />}
          </Field>
          <Field label="名称" error="Give it a name.">
            {(control) => <Input {...control} />}
          </Field>
        </div>
      </div>
    </div>
  )
}
