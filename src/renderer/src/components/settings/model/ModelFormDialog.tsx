/*
 * Edits a model, or collects the fields of a new one, in a dialog. Input goes through `change`
 * into one draft, while number fields also report unusable input to `wrong`, which blocks saving.
 * Saving checks the id, turns the draft into model fields with `readModelDraft`, hands them to the
 * parent and asks it to close the dialog. The wire format, from the draft or else from `formatOf`,
 * decides which of the format's own settings appear.
 */
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { ProviderType } from '../../../base/api/provider.ts'
import { withNote } from '../../../locales/combine.ts'
import type { ModelFields, ModelRecord } from '../../../stores/provider/records.ts'
import { Button } from '../../ui/Button.tsx'
import { Dialog } from '../../ui/Dialog.tsx'
import { Field } from '../../ui/Field.tsx'
import { Input } from '../../ui/Input.tsx'
import { NumberInput } from '../../ui/NumberInput.tsx'
import { Select } from '../../ui/Select.tsx'
import { Switch } from '../../ui/Switch.tsx'
import { IconField } from './IconField.tsx'
import { type ModelDraft, type NumberField, readModelDraft, startModelDraft } from './model-form.ts'

interface ModelFormDialogProps {
  open: boolean
  onOpenChange(open: boolean): void
  /** Finds the wire format in which a model is asked unless the form names another. */
  formatOf(modelId: string): ProviderType
  /** The model to be edited. Without one, the form adds a model. */
  initial?: ModelRecord
  /** Ids that a new model cannot have, since models are told apart by them. */
  takenIds?: string[]
  /**
   * Receives the trimmed id and is called before the dialog is asked to close.
   */
  onSave(modelId: string, changes: ModelFields): void
}

/** What was typed stays for as long as the form exists, closed or not, until a model is made of it. */
export function ModelFormDialog(props: ModelFormDialogProps) {
  const { open, onOpenChange, formatOf, initial, takenIds = [], onSave } = props
  const { t } = useTranslation('settings')
  const { t: common } = useTranslation('common')
  // The draft is made on the first render only, so a later change of `initial` doesn't reach it.
  // To edit another model, the parent must mount a new form, for instance with a different `key`.
  const [draft, setDraft] = useState(() => startModelDraft(initial))
  // Set once a save has met a taken id, and not reset. The message also requires that the present
  // id is taken, so it disappears when another id is typed and returns at once for a taken one.
  const [isRefused, setRefused] = useState(false)
  // Merges into the latest draft rather than the rendered one, so two changes before the next
  // render don't undo each other.
  const change = (patch: Partial<ModelDraft>) => setDraft((old) => ({ ...old, ...patch }))
  // The number fields whose present input is unusable. As long as one is listed, `save` does
  // nothing.
  const [wrong, setWrong] = useState<NumberField[]>([])
  // The draft keeps the text as typed; lookup, duplicate check and saving use the trimmed id, so '
  // abc ' counts as 'abc'.
  const id = draft.id.trim()
  // Worked out again on each render, so the hint and the settings that depend on the format follow
  // the id while it is typed.
  const usual = formatOf(id)
  const formats = [
    { value: 'openai-chat', label: t('provider.openaiChatCompat') },
    { value: 'openai-responses', label: t('provider.openaiResponses') },
    { value: 'anthropic', label: 'Anthropic' },
  ] as const
  // 'none' means that the form names no format. With 'none' and a usual format of 'anthropic', the
  // result is 'anthropic'; with 'openai-chat' in the draft, the usual format is ignored.
  const format = draft.type === 'none' ? usual : draft.type

  const save = () => {
    // The save button is disabled only for a missing id. Wrong numbers are stopped here, without a
    // further message, since their fields already show one.
    if (!id || wrong.length) return
    // Applies to edited models as well, so a caller that passes `initial` must not list that
    // model's own id, or saving would be refused.
    if (takenIds.includes(id)) return setRefused(true)
    onSave(id, readModelDraft(draft, initial))
    // The draft outlives the closed dialog, so without this the next model to be added would start
    // with the fields of the last one. An edited model keeps its draft, which matches what was
    // just saved.
    if (!initial) setDraft(startModelDraft())
    onOpenChange(false)
  }

  // Called as a function and not used as a component: a component defined in here would be a new
  // type on each render, and its input would be mounted anew and lose the focus while typing. The
  // field's name serves as draft key, translation key and entry in `wrong`. An entry is removed
  // before it is added again, so repeated reports leave no duplicates. Prices may be 0 and move by
  // 0.01; token counts start at 1 and move by 1.
  const number = (field: NumberField, placeholder: string) => (
    <Field
      label={t(`provider.${field}`)}
      error={wrong.includes(field) && t(isPrice(field) ? 'provider.noPrice' : 'provider.noTokenCount')}
    >
      {(control) => (
        <NumberInput
          {...control}
          isOptional
          min={isPrice(field) ? 0 : 1}
          step={isPrice(field) ? 0.01 : 1}
          onWrong={(isWrong) =>
            setWrong((fields) => [...fields.filter((other) => other !== field), ...(isWrong ? [field] : [])])
          }
          value={draft[field]}
          placeholder={placeholder}
          onValueChange={(value) => change({ [field]: value })}
        />
      )}
    </Field>
  )
  // A plain function for the same reason as `number`. The listed names are the draft's switches,
  // so `checked` can be stored under the name as it is.
  const toggle = (
    field: 'enablePromptCache' | 'enableSystemPromptCache' | 'supportsVision',
    label: string,
  ) => (
    <Field inline label={label}>
      {(control) => (
        <Switch
          {...control}
          checked={draft[field]}
          onCheckedChange={(checked) => change({ [field]: checked })}
        />
      )}
    </Field>
  )

  // The id can't be edited for an existing model, because it is what tells models apart. Settings
  // that belong to another wire format are hidden but stay in the draft, so switching the format
  // there and back loses nothing.
  return (
    <Dialog
      open={open}
      onOpenChange={onOpenChange}
      title={initial ? t('provider.editModel') : t('provider.addModelTitle')}
      description={initial ? t('provider.editModelDesc', { name: initial.name }) : t('provider.addModelDesc')}
      onSubmit={save}
      footer={
        <>
          <Button onClick={() => onOpenChange(false)}>{common('action.cancel')}</Button>
          <Button type="submit" variant="primary" disabled={!id}>
            {common('action.save')}
          </Button>
        </>
      }
    >
      <div className="space-y-3">
        <div className="grid grid-cols-2 gap-3">
          <Field
            label={`${t('provider.modelId')} *`}
            error={isRefused && takenIds.includes(id) && t('provider.modelExists')}
          >
            {(control) => (
              <Input
                {...control}
                disabled={initial !== undefined}
                value={draft.id}
                placeholder={t('provider.modelIdPlaceholder')}
                onChange={({ target }) => change({ id: target.value })}
              />
            )}
          </Field>
          <Field label={t('provider.modelName')}>
            {(control) => (
              <Input
                {...control}
                value={draft.name}
                placeholder={t('provider.modelNamePlaceholder')}
                onChange={({ target }) => change({ name: target.value })}
              />
            )}
          </Field>
        </div>
        <Field
          label={t('provider.modelTypeOverride')}
          description={t('provider.modelTypeOverrideHint', {
            type: formats.find(({ value }) => value === usual)?.label ?? usual,
          })}
        >
          {(control) => (
            <Select
              {...control}
              value={draft.type}
              onValueChange={(type) => change({ type })}
              options={[{ value: 'none', label: t('provider.modelTypeOverridePlaceholder') }, ...formats]}
            />
          )}
        </Field>
        <Field label={t('provider.modelCategory')} description={t('provider.modelCategoryHint')}>
          {(control) => (
            <Select
              {...control}
              value={draft.category}
              onValueChange={(category) => change({ category })}
              options={[
                { value: 'chat', label: t('provider.modelCategoryChat') },
                { value: 'speech', label: t('provider.modelCategorySpeech') },
                { value: 'embedding', label: t('provider.modelCategoryEmbedding') },
                { value: 'image', label: t('provider.modelCategoryImage') },
              ]}
            />
          )}
        </Field>
        <div className="grid grid-cols-2 gap-3">
          {number('contextLength', '128000')}
          {number('maxOutputTokens', '4096')}
        </div>
        <fieldset className="grid grid-cols-2 gap-x-3 gap-y-2">
          <Legend note={t('provider.pricingUnit')}>{t('provider.pricing')}</Legend>
          {number('inputPrice', '0.00')}
          {number('outputPrice', '0.00')}
          {number('cacheCreationPrice', '0.00')}
          {number('cacheHitPrice', '0.00')}
        </fieldset>
        <IconField icon={draft.icon} onChange={(icon) => change({ icon })} />
        {format === 'openai-responses' && (
          <>
            <Field inline label={t('provider.responsesSummary')}>
              {(control) => (
                <Select
                  {...control}
                  value={draft.responseSummary}
                  onValueChange={(responseSummary) => change({ responseSummary })}
                  options={[
                    { value: 'none', label: t('provider.responsesSummaryNone') },
                    { value: 'auto', label: t('provider.responsesSummaryAuto') },
                    { value: 'concise', label: t('provider.responsesSummaryConcise') },
                    { value: 'detailed', label: t('provider.responsesSummaryDetailed') },
                  ]}
                />
              )}
            </Field>
            {toggle('enablePromptCache', t('provider.promptCache'))}
          </>
        )}
        {format === 'anthropic' && toggle('enableSystemPromptCache', t('provider.promptCache'))}
        {toggle('supportsVision', t('provider.supportsVision'))}
      </div>
    </Dialog>
  )
}

/**
 * Goes by the ending of the name: 'cacheHitPrice' is a price, 'contextLength' a token count. A new
 * price field must end in 'Price' too, or it gets the minimum, step and error message of a token
 * count.
 */
const isPrice = (field: NumberField) => field.endsWith('Price')

/**
 * The heading and its note are rendered apart so that only the heading has medium weight;
 * `withNote` therefore gets an empty text in place of the heading.
 */
function Legend({ note, children }: { note?: string; children: string }) {
  return (
    <legend className="mb-1 font-medium">
      {children}
      {note && <span className="font-normal text-ink-faint">{withNote('', note)}</span>}
    </legend>
  )
}
