/*
 * Puts all sample pages behind tabs, under a header that switches language and theme. `PAGES` is
 * the single source: the tabs, the names allowed in the address and the component to render all
 * come from it. Language and theme are those of the app itself, so a change here applies to the
 * samples in every tab.
 */
import { Moon, Sun, SunMoon } from 'lucide-react'
import { useState } from 'react'
import { SegmentedControl } from '../components/ui/RadioGroup.tsx'
import { Tabs } from '../components/ui/Tabs.tsx'
import { useTheme } from '../components/ui/ThemeProvider.tsx'
import { useSettingsStore } from '../stores/settings-store.ts'
import { AnswerSamples } from './AnswerSamples.tsx'
import { ButtonSamples } from './ButtonSamples.tsx'
import { CallSamples } from './CallSamples.tsx'
import { FieldSamples } from './FieldSamples.tsx'
import { FileSamples } from './FileSamples.tsx'
import { LayerSamples } from './LayerSamples.tsx'
import { MotionSamples } from './MotionSamples.tsx'
import { PanelSamples } from './PanelSamples.tsx'
import { RecordSamples } from './RecordSamples.tsx'
import { StateSamples } from './StateSamples.tsx'
import { TokenSamples } from './TokenSamples.tsx'

/**
 * Each key is both the value of a tab and its name in the address, and the order here is the order
 * of the tabs.
 */
const PAGES = {
  buttons: { label: 'Buttons', Page: ButtonSamples },
  fields: { label: 'Fields', Page: FieldSamples },
  layers: { label: 'Layers', Page: LayerSamples },
  files: { label: 'Files', Page: FileSamples },
  answers: { label: 'Answers', Page: AnswerSamples },
  calls: { label: 'Tool calls', Page: CallSamples },
  record: { label: 'Record', Page: RecordSamples },
  panels: { label: 'Panels', Page: PanelSamples },
  states: { label: 'States', Page: StateSamples },
  motion: { label: 'Motion', Page: MotionSamples },
  tokens: { label: 'Tokens', Page: TokenSamples },
}
type PageName = keyof typeof PAGES

/**
 * `Object.keys` is typed as `string[]`; the cast is sound because `PAGES` is a fixed literal.
 */
const names = Object.keys(PAGES) as PageName[]

export function Sample() {
  const { theme, setTheme } = useTheme()
  const language = useSettingsStore((state) => state.language)
  const updateSettings = useSettingsStore((state) => state.updateSettings)
  // The hash counts only for the first render: `#calls` opens the tool calls, and an empty or
  // unknown hash opens the buttons. Choosing a tab later doesn't change the address, nor does a
  // new hash change the tab.
  const [name, setName] = useState(names.find((known) => `#${known}` === location.hash) ?? 'buttons')
  // Another tab means another component type, so React unmounts the old page and its state starts
  // afresh on return.
  const { Page } = PAGES[name]
  return (
    <div className="flex h-full flex-col">
      <header className="flex items-center gap-3 border-b border-line bg-sunken px-4 py-2">
        <h1 className="flex-1 truncate font-semibold">Controls</h1>
        <SegmentedControl
          aria-label="Language"
          value={language}
          onValueChange={(next) => updateSettings({ language: next })}
          options={[
            { value: 'en', label: 'English' },
            { value: 'zh', label: '中文' },
          ]}
        />
        <SegmentedControl
          aria-label="Theme"
          value={theme}
          onValueChange={setTheme}
          iconsOnly
          options={[
            { value: 'light', label: 'Light', icon: <Sun /> },
            { value: 'dark', label: 'Dark', icon: <Moon /> },
            { value: 'system', label: 'System', icon: <SunMoon /> },
          ]}
        />
      </header>
      <Tabs
        label="Samples"
        value={name}
        onValueChange={setName}
        tabs={names.map((value) => ({ value, label: PAGES[value].label }))}
        className="flex-1"
      >
        <div className="p-6">
          <Page />
        </div>
      </Tabs>
    </div>
  )
}
