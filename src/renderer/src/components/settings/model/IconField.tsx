/*
 * Offers a radio group of marks for a model: one choice for the automatic mark, then one for each
 * key in the list. The component holds no state. The parent passes the chosen key in `icon` and
 * learns of a click through `onChange`, so the selection moves only once the parent passes the new
 * key back.
 */
import { useTranslation } from 'react-i18next'
import { ModelIcon } from '../../models/icons/ModelIcon.tsx'
import { Field } from '../../ui/Field.tsx'
import { Tooltip } from '../../ui/Tooltip.tsx'

/** The makers whose marks a model may bear. */
export const MODEL_ICON_OPTIONS = [
  'openai',
  'claude',
  'anthropic',
  'gemini',
  'deepseek',
  'qwen',
  'chatglm',
  'minimax',
  'kimi',
  'moonshot',
  'grok',
  'meta',
  'llama',
  'mistral',
  'baidu',
  'hunyuan',
  'nvidia',
  'stepfun',
  'doubao',
  'ollama',
  'siliconcloud',
  'mimo',
  'bigmodel',
]

/** An empty `icon` stands for the mark that the model's id suggests. */
export function IconField({ icon, onChange }: { icon: string; onChange(icon: string): void }) {
  const { t } = useTranslation('settings')
  return (
    <Field label={t('provider.modelIcon')} description={icon && t('provider.modelIconSelected', { icon })}>
      {({ 'aria-labelledby': labelledBy }) => (
        <div role="radiogroup" aria-labelledby={labelledBy} className="icon-choices">
          {['', ...MODEL_ICON_OPTIONS].map((key) => {
            // The empty key has no mark to show, so it takes a translated name; any other key is
            // its own name, as 'qwen' is for 'qwen'. The input is visually hidden, which is why
            // the name is given both as its label and as the tooltip.
            const name = key || t('provider.modelIconAuto')
            return (
              <Tooltip key={key} content={name}>
                <label>
                  <input
                    type="radio"
                    name="model-icon"
                    aria-label={name}
                    className="sr-only"
                    checked={key === icon}
                    onChange={() => onChange(key)}
                  />
                  {key ? <ModelIcon icon={key} /> : t('provider.iconAuto')}
                </label>
              </Tooltip>
            )
          })}
        </div>
      )}
    </Field>
  )
}
