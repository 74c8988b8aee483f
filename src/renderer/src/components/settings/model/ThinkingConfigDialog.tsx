/*
 * Edits whether a model thinks and, if so, two texts of request parameters and an optional
 * temperature. The draft holds the input until saving, when `readThinkingDraft` turns it into a
 * configuration or returns problems. Problems keep the dialog open and appear at their fields; a
 * configuration goes to the parent, and the dialog closes.
 */
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { ThinkingConfig } from '../../../base/api/provider.ts'
import type { ModelRecord } from '../../../stores/provider/records.ts'
import { Button } from '../../ui/Button.tsx'
import { Dialog } from '../../ui/Dialog.tsx'
import { Field } from '../../ui/Field.tsx'
import { NumberInput } from '../../ui/NumberInput.tsx'
import { Switch } from '../../ui/Switch.tsx'
import { Textarea } from '../../ui/Textarea.tsx'
import { readThinkingDraft, startThinkingDraft, type ThinkingProblems } from './thinking-form.ts'

/**
 * There is no `open` here: the dialog shows for as long as it is mounted, so the parent must
 * remove it in `onClose`.
 */
interface ThinkingConfigDialogProps {
  model: ModelRecord
  onClose(): void
  /** Without a configuration the model does not think. */
  onSave(config: ThinkingConfig | undefined): void
}

/** Whether a model can think, and what its requests then say. */
export function ThinkingConfigDialog({ model, onClose, onSave }: ThinkingConfigDialogProps) {
  const { t } = useTranslation('settings')
  const { t: common } = useTranslation('common')
  // A model that says nothing about thinking starts with the switch off.
  const [isOn, setOn] = useState(model.supportsThinking ?? false)
  // Made once from the saved configuration. Switching thinking off and on again keeps the draft,
  // while closing the dialog discards it once the parent unmounts it.
  const [draft, setDraft] = useState(() => startThinkingDraft(model.thinkingConfig))
  const [problems, setProblems] = useState<ThinkingProblems>({})

  const save = () => {
    // When thinking is off, the draft isn't read, so bad text in the hidden fields can't prevent
    // switching it off. The stand-alone object has the form of a successful read, and the steps
    // below handle both cases alike.
    const read = isOn ? readThinkingDraft(draft, model.thinkingConfig) : { config: undefined }
    // Returns before `onSave`, so a draft with a problem in one field changes nothing in the
    // model.
    if ('problems' in read) return setProblems(read.problems)
    onSave(read.config)
    onClose()
  }
  const change = (patch: Partial<typeof draft>) => {
    setDraft({ ...draft, ...patch })
    // An edit clears the messages of both texts, not just the one being changed. A problem that
    // remains is reported again at the next save.
    setProblems({})
  }
  // A problem is the end of a translation key, looked up under 'provider.'. A field without one
  // gets undefined and shows no error.
  const errorOf = (field: keyof ThinkingProblems) => problems[field] && t(`provider.${problems[field]}`)

  // `onClose` can serve as `onOpenChange` because this dialog is open from the start, so closing
  // is the only change to report.
  return (
    <Dialog
      open
      onOpenChange={onClose}
      title={t('provider.configThinkSupport')}
      description={t('provider.thinkConfigDesc', { model: model.name })}
      onSubmit={save}
      footer={
        <>
          <Button onClick={onClose}>{common('action.cancel')}</Button>
          <Button type="submit" variant="primary">
            {common('action.save')}
          </Button>
        </>
      }
    >
      <div className="space-y-3">
        <Field inline label={t('provider.enableThink')}>
          {(control) => <Switch {...control} checked={isOn} onCheckedChange={setOn} />}
        </Field>
        {isOn && (
          <>
            <Field
              label={t('provider.thinkBodyParams')}
              description={t('provider.thinkBodyParamsHint')}
              error={errorOf('bodyParams')}
            >
              {(control) => (
                <Textarea
                  {...control}
                  className="font-mono text-xs"
                  minRows={6}
                  spellCheck={false}
                  value={draft.bodyParams}
                  onChange={({ target }) => change({ bodyParams: target.value })}
                />
              )}
            </Field>
            <Field
              label={t('provider.thinkDisabledBodyParams')}
              description={t('provider.thinkDisabledBodyParamsHint')}
              error={errorOf('disabledBodyParams')}
            >
              {(control) => (
                <Textarea
                  {...control}
                  className="font-mono text-xs"
                  spellCheck={false}
                  value={draft.disabledBodyParams}
                  placeholder={t('provider.leaveEmpty')}
                  onChange={({ target }) => change({ disabledBodyParams: target.value })}
                />
              )}
            </Field>
            <Field label={t('provider.forceTemperature')} description={t('provider.forceTemperatureHint')}>
              {(control) => (
                <NumberInput
                  {...control}
                  isOptional
                  step={0.1}
                  value={draft.forceTemperature}
                  placeholder={t('provider.leaveEmpty')}
                  onValueChange={(forceTemperature) => change({ forceTemperature })}
                />
              )}
            </Field>
          </>
        )}
      </div>
    </Dialog>
  )
}
