/*
 * Lets the user set whether and how hard the model thinks, writing both to the settings store.
 * Depending on the levels in `config`, it draws a plain toggle or a menu that joins "off" and the
 * levels into one choice. Both forms read the same two settings, so the state carries over when
 * another model's config arrives.
 */
import { Brain } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import type { ThinkingConfig } from '../../../base/api/provider.ts'
import { effortFor } from '../../../base/api/thinking.ts'
import type { input } from '../../../locales/en/chat/input.ts'
import { useSettingsStore } from '../../../stores/settings-store.ts'
import { DropdownMenu } from '../../ui/Menu.tsx'
import { ToolButton } from './ToolButton.tsx'

interface ThinkingControlProps {
  config: ThinkingConfig | undefined
  disabled: boolean
}

/** A menu where the model knows several levels of thinking, else a switch. */
export function ThinkingControl({ config, disabled }: ThinkingControlProps) {
  const { t } = useTranslation('chat', { keyPrefix: 'input' })
  const isOn = useSettingsStore((state) => state.thinkingEnabled)
  // The stored effort passes through `effortFor` with this model's config, and the control shows
  // and writes the result, not the raw setting.
  const effort = useSettingsStore((state) => effortFor(config, state.reasoningEffort))
  const { updateSettings } = useSettingsStore.getState()
  const levels = config?.reasoningEffortLevels

  // A missing config, missing levels and an empty list all lead to the switch.
  if (!levels?.length) {
    const toggle = () => {
      // An empty list differs from a missing one here: with `[]`, switching on writes the model's
      // default effort, or "medium" if it names none. Switching off, or having no list at all,
      // writes `effort` back.
      const reasoningEffort = levels && !isOn ? (config?.defaultReasoningEffort ?? 'medium') : effort
      updateSettings({ thinkingEnabled: !isOn, reasoningEffort })
    }
    return (
      <ToolButton
        hint={t(isOn ? 'disableThinking' : 'enableThinking')}
        icon={<Brain aria-hidden />}
        aria-label={t('enableThinking')}
        aria-pressed={isOn}
        disabled={disabled}
        onClick={toggle}
      />
    )
  }

  const name = isOn ? t('thinkingLevel', { level: effort }) : t('enableThinking')
  return (
    <DropdownMenu
      side="top"
      entries={[
        {
          type: 'choice',
          value: isOn ? effort : OFF,
          // "Off" sends no effort along, whereas picking a level also switches thinking on.
          onValueChange: (level) =>
            updateSettings(
              level === OFF ? { thinkingEnabled: false } : { thinkingEnabled: true, reasoningEffort: level },
            ),
          options: [
            { value: OFF, label: t('thinkingOff') },
            ...levels.map((level) => ({
              value: level,
              label: level.toUpperCase(),
              description: t(`effortDesc.${level as keyof typeof input.effortDesc}`, ''),
            })),
          ],
        },
      ]}
    >
      <ToolButton
        hint={name}
        icon={<Brain aria-hidden />}
        aria-label={name}
        data-on={isOn || undefined}
        opens
        disabled={disabled}
      >
        {isOn && effort.toUpperCase()}
      </ToolButton>
    </DropdownMenu>
  )
}

/** The menu's value for "no thinking". It begins with a blank, so that no model has a level of this name. */
const OFF = ' off'
