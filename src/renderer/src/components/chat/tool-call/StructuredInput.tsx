import { Clock, File, Folder, FolderTree, Search } from 'lucide-react'
import type { ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { InputField } from './InputField.tsx'
import { ScheduleInput } from './ScheduleInput.tsx'
import './tool-call.css'
import { pathOf, textOf } from './tool-input.ts'

const LONGEST_PROMPT = 200
const LONGEST_VALUE = 300

/** What a call was given, laid out for its tool. */
export function StructuredInput({ name, input }: { name: string; input: Record<string, unknown> }) {
  const { t } = useTranslation('chat')
  const details = (...fields: string[]) =>
    fields
      .filter((field) => input[field] !== undefined && input[field] !== null && input[field] !== '')
      .map((field) => `${field === 'path' ? 'in' : `${field}:`} ${textOf(input[field])}`)
  switch (name) {
    case 'Read':
      return <Subject icon={<File />} text={pathOf(input)} details={details('offset', 'limit')} />
    case 'LS':
      return <Subject icon={<Folder />} text={textOf(input.path)} />
    case 'Glob':
      return <Subject icon={<FolderTree />} text={textOf(input.pattern)} details={details('path')} />
    case 'Grep':
      return (
        <Subject icon={<Search />} text={`/${textOf(input.pattern)}/`} details={details('path', 'include')} />
      )
    case 'Task':
      return (
        <div>
          <InputField label="subagent_type" value={textOf(input.subagent_type)} />
          <InputField label="description" value={textOf(input.description)} />
          <InputField label="prompt" value={cut(textOf(input.prompt), LONGEST_PROMPT)} />
        </div>
      )
    case 'CronAdd':
      return <ScheduleInput input={input} />
    case 'CronUpdate':
      return <Subject icon={<Clock />} text={textOf(input.jobId)} details={['patch']} />
    case 'CronRemove':
      return <Subject icon={<Clock />} text={textOf(input.jobId)} />
    case 'CronList':
      return <Subject icon={<Clock />} text={t('toolCall.scheduleList')} />
    default:
      return <AllFields input={input} />
  }
}

/** Whether there is anything to lay out. */
export function hasInput(input: Record<string, unknown>): boolean {
  return Object.values(input).some(isGiven)
}

const isGiven = (value: unknown) => value !== undefined && value !== null && value !== ''

function AllFields({ input }: { input: Record<string, unknown> }) {
  const fields = Object.entries(input).filter(([, value]) => isGiven(value))
  if (!fields.length) return null
  return (
    <div>
      {fields.map(([name, value]) => (
        <InputField
          key={name}
          label={name}
          value={cut(textOf(value), LONGEST_VALUE)}
          mono={typeof value !== 'string'}
        />
      ))}
    </div>
  )
}

function Subject({ icon, text, details = [] }: { icon: ReactNode; text: string; details?: string[] }) {
  return (
    <div className="call-subject">
      {icon}
      <code>{text}</code>
      {details.map((detail) => (
        <span key={detail}>{detail}</span>
      ))}
    </div>
  )
}

const cut = (text: string, length: number) => (text.length > length ? `${text.slice(0, length)}…` : text)
