/*
 * Draws the form for one server, with the fields that its transport needs: command, arguments,
 * folder and environment for `stdio`, address and headers for the others. The texts are owned by
 * the parent, which gets each change through `onText`. The transport and the fallback switch
 * bypass it and go to `changeServer`. The only state here is which field has the focus, used to
 * hold back notes about odd lines.
 */
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { McpServerConfig } from '#shared/services/mcp.ts'
import { beginningOf } from '../../../base/cut-text.ts'
import { Field } from '../../ui/Field.tsx'
import { Input } from '../../ui/Input.tsx'
import { SegmentedControl } from '../../ui/RadioGroup.tsx'
import { Switch } from '../../ui/Switch.tsx'
import { Textarea } from '../../ui/Textarea.tsx'
import { changeServer } from './edits.ts'
import { type FieldName, findOddLine } from './server-fields.ts'
import { TRANSPORT_ICONS, TRANSPORT_LABELS, TRANSPORTS } from './transports.ts'

interface ServerFieldsProps {
  server: McpServerConfig
  texts: Record<FieldName, string>
  /**
   * Called on every change with the whole text of the field, not just the part that was added.
   */
  onText(field: FieldName, text: string): void
  /**
   * Called when the command field loses the focus, even if nothing was typed.
   */
  onCommandLeave(): void
}

/**
 * What differs between the text fields; value and events are the same for all and are added by
 * `textField`.
 */
interface TextFieldProps {
  label: string
  hint?: string
  placeholder: string
  /** Both use a fixed-width font; `lines` has room for several lines. */
  kind?: 'code' | 'lines'
}

/**
 * The note about an odd line appears when the user leaves its field, perhaps for a button below. A second line of text would
 * push that button away.
 */
const NOTE_LENGTH = 40

export function ServerFields({ server, texts, onText, onCommandLeave }: ServerFieldsProps) {
  const { t } = useTranslation('settings', { keyPrefix: 'mcp' })
  // The field with the focus, or undefined when none has it.
  const [typing, setTyping] = useState<FieldName>()
  const { id, transport, autoFallback } = server

  // Called as a function and not used as a component: a component defined in here would be a new
  // type on each render, and React would remount its input, losing the focus at every keystroke.
  const textField = (name: FieldName, { label, hint, placeholder, kind }: TextFieldProps) => {
    // Only `lines` gets a textarea. `code` stays a single line and differs from a plain field in
    // its font and in having no spell check.
    const Control = kind === 'lines' ? Textarea : Input
    // Holds the note back for the field being typed in. With the focus in `env`, an odd line there
    // stays unmentioned, while one in `args` is still reported; leaving `env` brings its note up.
    const oddLine = typing === name ? undefined : findOddLine(name, texts[name])
    return (
      <Field
        label={label}
        description={hint}
        error={oddLine && t('oddLine', { line: beginningOf(oddLine, NOTE_LENGTH) })}
      >
        {(control) => (
          <Control
            {...control}
            className={kind && 'font-mono text-xs!'}
            spellCheck={kind === undefined}
            value={texts[name]}
            placeholder={placeholder}
            onFocus={() => setTyping(name)}
            onBlur={() => {
              // Ends the typing for all fields alike, but only `command` has work left to do for
              // the parent when it is left.
              setTyping(undefined)
              if (name === 'command') onCommandLeave()
            }}
            onChange={({ target }: { target: { value: string } }) => onText(name, target.value)}
          />
        )}
      </Field>
    )
  }

  return (
    <div className="ui-form">
      {textField('name', { label: t('name'), placeholder: t('namePlaceholder') })}
      {textField('description', { label: t('description'), placeholder: t('descriptionPlaceholder') })}
      <Field label={t('transport')}>
        {(control) => (
          <div>
            <SegmentedControl
              {...control}
              value={transport}
              onValueChange={(chosen) => void changeServer(id, { transport: chosen })}
              options={TRANSPORTS.map((value) => {
                // Capitalised because JSX would read a lowercase name as an HTML element.
                const Icon = TRANSPORT_ICONS[value]
                return { value, label: TRANSPORT_LABELS[value], icon: <Icon aria-hidden /> }
              })}
            />
          </div>
        )}
      </Field>
      {transport === 'stdio' ? (
        <>
          {textField('command', {
            label: t('command'),
            hint: t('commandHint'),
            placeholder: t('commandPlaceholder'),
            kind: 'code',
          })}
          {textField('args', {
            label: t('arguments'),
            hint: t('argumentsHint'),
            placeholder: t('argumentsPlaceholder'),
            kind: 'code',
          })}
          {textField('cwd', {
            label: t('workingDirectory'),
            placeholder: t('workingDirectoryPlaceholder'),
            kind: 'code',
          })}
          {textField('env', {
            label: t('envVars'),
            hint: t('envVarsHint'),
            placeholder: t('envVarsPlaceholder'),
            kind: 'lines',
          })}
        </>
      ) : (
        <>
          {textField('url', {
            label: t('url'),
            hint: t('urlHint'),
            placeholder: t(transport === 'sse' ? 'urlPlaceholderSse' : 'urlPlaceholderHttp'),
            kind: 'code',
          })}
          {textField('headers', {
            label: t('headers'),
            hint: t('headersHint'),
            placeholder: t('headersPlaceholder'),
            kind: 'lines',
          })}
        </>
      )}
      {transport === 'streamable-http' && (
        <Field label={t('autoFallback')} description={t('autoFallbackDesc')}>
          {(control) => (
            <div>
              <Switch
                {...control}
                checked={autoFallback !== false}
                onCheckedChange={(isOn) => void changeServer(id, { autoFallback: isOn })}
              />
            </div>
          )}
        </Field>
      )}
    </div>
  )
}
