/*
 * Shows the form controls side by side in a grid of two columns, with labels, descriptions, errors
 * and disabled states. `Field` takes a function as its child and hands it the props that tie the
 * control to its label; each control spreads them first and then adds its own. Some controls are
 * driven by the state at the top of the component, others keep their own text and get just a
 * `defaultValue`. Nothing entered here is stored: the state goes when the component unmounts.
 */
import { Moon, Sun, SunMoon } from 'lucide-react'
import { useState } from 'react'
import { Checkbox } from '../components/ui/Checkbox.tsx'
import { Combobox } from '../components/ui/Combobox.tsx'
import { Field } from '../components/ui/Field.tsx'
import { Input } from '../components/ui/Input.tsx'
import { NumberInput } from '../components/ui/NumberInput.tsx'
import { PasswordInput } from '../components/ui/PasswordInput.tsx'
import { RadioGroup } from '../components/ui/RadioGroup.tsx'
import { SearchInput } from '../components/ui/SearchInput.tsx'
import { Select } from '../components/ui/Select.tsx'
import { Slider } from '../components/ui/Slider.tsx'
import { Switch } from '../components/ui/Switch.tsx'
import { Textarea } from '../components/ui/Textarea.tsx'

/**
 * Two groups for the model box. In the first, value and label are the same text, so the chosen
 * value reads like its label. In the second they differ: index 3 gives the value `local-3` and a
 * long file name as its label. The 30 long entries make the list tall and its labels wide enough
 * to test scrolling and narrow space.
 */
const MODELS = [
  {
    heading: 'Anthropic',
    options: ['Opus 5', 'Sonnet 5', 'Haiku 5'].map((label) => ({
      value: label,
      label,
      description: '200k 上下文',
    })),
  },
  {
    heading: 'On this machine',
    options: Array.from({ length: 30 }, (_, index) => ({
      value: `local-${index}`,
      label: `qwen-${index}-instruct-with-a-rather-long-name-q4_k_m.gguf`,
    })),
  },
]

export function FieldSamples() {
  // Only the search field reads this text; no list on the page is filtered by it.
  const [search, setSearch] = useState('invoice')
  // Must equal the `value` of an option in `MODELS`, not merely resemble its label. A local model
  // would have to be given as `local-0` to `local-29`.
  const [model, setModel] = useState('Sonnet 5')
  // A local choice that leaves the theme of the app alone. The option `none` is disabled, to show
  // how such an entry looks in the list.
  const [theme, setTheme] = useState('system')
  // Read twice: by the slider and by the `aside` of its field, so the number next to the label
  // follows the thumb. The slider ends at 1 and moves in steps of 0.1, so 0.7 lies on a step.
  const [temperature, setTemperature] = useState(0.7)
  // A plain number; the separator is only for reading. The input sets 1 as its lower limit and
  // gives no upper one.
  const [longest, setLongest] = useState(32_000)
  // One flag behind several controls. The approval switch and the first checkbox show it as it is,
  // the developer switch shows its opposite. At the start it is true, so the developer switch is
  // off; turning that on calls `setOn(false)`, and the other two go off with it. The mixed and the
  // disabled checkbox have a fixed `checked`, so their look doesn't follow the flag, though the
  // mixed one can still set it.
  const [isOn, setOn] = useState(true)
  // Holds the `value` of the chosen radio option, so it has to match one of them for the group to
  // show a choice.
  const [scope, setScope] = useState('folder')
  return (
    <div className="grid max-w-200 grid-cols-2 gap-x-10 gap-y-5">
      <Field label="Name 名称" description="Shown in the list of conversations.">
        {(control) => <Input {...control} placeholder="Untitled 未命名" />}
      </Field>
      <Field label="Address" error="https://api.example. cannot be reached: the name is unknown.">
        {(control) => <Input {...control} defaultValue="https://api.example./v1" />}
      </Field>
      <Field
        label="API key"
        description="Kept in the system's key ring."
        aside={<a href="#fields">Get a key</a>}
      >
        {(control) => <PasswordInput {...control} defaultValue="sk-4f1l0OIl1" />}
      </Field>
      <SearchInput
        className="self-center"
        label="Search conversations"
        value={search}
        onValueChange={setSearch}
      />
      <Field label="Model">
        {(control) => (
          <Combobox
            {...control}
            value={model}
            onValueChange={setModel}
            options={MODELS}
            searchLabel="Search models"
            emptyText="No model of this name"
          />
        )}
      </Field>
      <Field label="Theme 主题">
        {(control) => (
          <Select
            {...control}
            value={theme}
            onValueChange={setTheme}
            options={[
              { value: 'light', label: 'Light 浅色', icon: <Sun /> },
              { value: 'dark', label: 'Dark 深色', icon: <Moon /> },
              {
                value: 'system',
                label: 'System 跟随系统',
                icon: <SunMoon />,
                description: 'Changes with the time of day',
              },
              { value: 'none', label: 'Disabled', disabled: true },
            ]}
          />
        )}
      </Field>
      <Field label="Instructions" aside="~120 tokens" className="col-span-2">
        {(control) => (
          <Textarea
            {...control}
            defaultValue={'Answer briefly. 请用中文回答。\nNever touch the folder “archive”.'}
          />
        )}
      </Field>
      <Field label="Temperature" aside={temperature}>
        {(control) => (
          <Slider {...control} value={temperature} onValueChange={setTemperature} max={1} step={0.1} />
        )}
      </Field>
      <div className="flex flex-col gap-3">
        <Field inline label="Auto-approve tool calls" description="Skip the question before every command.">
          {(control) => <Switch {...control} checked={isOn} onCheckedChange={setOn} />}
        </Field>
        <Field inline label="Longest answer">
          {(control) => (
            <NumberInput {...control} min={1} value={longest} onValueChange={setLongest} className="w-25" />
          )}
        </Field>
        <Field inline label="开发者模式" description="出错时显示请求的调试信息。">
          {(control) => <Switch {...control} checked={!isOn} onCheckedChange={(on) => setOn(!on)} />}
        </Field>
      </div>
      <RadioGroup
        aria-label="Scope"
        value={scope}
        onValueChange={setScope}
        options={[
          { value: 'folder', label: 'This folder', description: 'And all that it holds' },
          { value: 'machine', label: '整台计算机' },
          { value: 'none', label: 'Nothing', disabled: true },
        ]}
      />
      <div className="flex flex-col items-start gap-2">
        <Checkbox checked={isOn} onCheckedChange={setOn}>
          Remember the choice 记住选择
        </Checkbox>
        <Checkbox checked="mixed" onCheckedChange={setOn}>
          Some of the files
        </Checkbox>
        <Checkbox checked={false} onCheckedChange={setOn} disabled>
          Disabled
        </Checkbox>
      </div>
      <Input aria-label="Disabled" disabled defaultValue="Disabled" />
      <Input aria-label="Only to read" readOnly defaultValue="/home/maria/.Zenthari" />
    </div>
  )
}
