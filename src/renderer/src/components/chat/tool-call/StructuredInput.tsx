/** What a call was given, laid out for its tool. */
import { Clock, File, Folder, FolderTree, Search } from 'lucide-react'
import type { ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { shortenText } from '../../../base/cut-text.ts'
import type { ToolCallView } from './call-view.ts'
import { InputField } from './InputField.tsx'
import './tool-call.css'
import { pathOf, textOf } from './tool-input.ts'
import { useFieldNames } from './use-field-names.ts'

const LONGEST_PROMPT = 200
const LONGEST_VALUE = 300

type Input = Record<string, unknown>

interface InputProps {
  call: ToolCallView
}

/**
 * Drops the line only once there is an output, so a read still under way shows its path. A second
 * key, such as `offset`, keeps the line for good.
 */
export function ReadInput({ call: { input, output } }: InputProps) {
  // A whole file that was read needs no input line: the title of the result names the file already.
  if (output !== undefined && Object.keys(input).length === 1) return null
  return <Subject icon={<File />} text={pathOf(input)} details={details(input, 'offset', 'limit')} />
}

export const LSInput = ({ call: { input } }: InputProps) => (
  <Subject icon={<Folder />} text={textOf(input.path)} />
)

export const GlobInput = ({ call: { input } }: InputProps) => (
  <Subject icon={<FolderTree />} text={textOf(input.pattern)} details={details(input, 'path')} />
)

export const GrepInput = ({ call: { input } }: InputProps) => (
  <Subject
    icon={<Search />}
    text={`/${textOf(input.pattern)}/`}
    details={details(input, 'path', 'include')}
  />
)

export function DelegationInput({ call: { input } }: InputProps) {
  // `true` asks for the names in the user's language, as for the application's own tools in
  // `AllFields`.
  const nameOf = useFieldNames(true)
  return (
    <div>
      <InputField label={nameOf('subagent_type')} value={textOf(input.subagent_type)} />
      <InputField label={nameOf('description')} value={textOf(input.description)} />
      <InputField label={nameOf('prompt')} value={shortenText(textOf(input.prompt), LONGEST_PROMPT)} />
    </div>
  )
}

/** Without a `jobId`, the call is about all jobs. */
export function JobInput({ call: { input } }: InputProps) {
  const { t } = useTranslation('chat')
  const { jobId, patch } = input
  // Just an undefined `jobId` means all jobs; null goes through `textOf` like an id. Of a patch,
  // the line tells that there is one, not what it changes.
  return (
    <Subject
      icon={<Clock />}
      text={jobId === undefined ? t('toolCall.scheduleList') : textOf(jobId)}
      details={patch === undefined ? [] : ['patch']}
    />
  )
}

/** Whether there is anything to lay out. */
export function hasInput(input: Input): boolean {
  // Uses the same test as the filter in `AllFields`, so this is true exactly when that component
  // draws something: `{ a: '', b: null }` gives false, `{ a: 0 }` gives true.
  return Object.values(input).some(isGiven)
}

/**
 * Zero and false count as given, which a plain truthiness test would lose: an `offset` of 0 still
 * shows.
 */
const isGiven = (value: unknown) => value !== undefined && value !== null && value !== ''

/** `isOwn` is true for a tool of the application itself, whose fields have names in the user's language. */
export function AllFields({ input, isOwn }: { input: Input; isOwn: boolean }) {
  const nameOf = useFieldNames(isOwn)
  // Filters before the check for an empty list, so an input that holds nothing but blanks leaves
  // no empty `div` behind.
  const fields = Object.entries(input).filter(([, value]) => isGiven(value))
  if (!fields.length) return null
  return (
    <div>
      {fields.map(([name, value]) => (
        <InputField
          key={name}
          label={nameOf(name)}
          value={shortenText(textOf(value), LONGEST_VALUE)}
          mono={typeof value !== 'string'}
        />
      ))}
    </div>
  )
}

/**
 * Keeps the order in which the caller names the fields and skips those not given. With `path`
 * "src" and `include` "*.ts", `GrepInput` gets "in src" and "include: *.ts".
 */
const details = (input: Input, ...fields: string[]) =>
  fields
    .filter((field) => isGiven(input[field]))
    .map((field) => `${field === 'path' ? 'in' : `${field}:`} ${textOf(input[field])}`)

function Subject({ icon, text, details = [] }: { icon: ReactNode; text: string; details?: string[] }) {
  // The text of a detail is also its key, so a caller must not name a field twice.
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
