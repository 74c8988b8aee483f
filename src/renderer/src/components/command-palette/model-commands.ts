/*
 * Lists the models that can be switched to, without the current one. With an active provider the
 * choice goes through `chooseModel`, otherwise it is written to the settings. Either way `command`
 * wraps it, so that a toast names the model afterwards.
 */
import { Cpu } from 'lucide-react'
import { toast } from 'sonner'
import { withValue } from '../../locales/combine.ts'
import { texts } from '../../locales/texts.ts'
import { findPreset } from '../../stores/provider/presets.ts'
import { useProviderStore } from '../../stores/provider-store.ts'
import { useSettingsStore } from '../../stores/settings-store.ts'
import { chooseModel } from '../models/choose-model.ts'
import type { Command } from './command.ts'

/** The other models of the provider in use. Until one is set up, those of the provider that the settings name. */
export function modelCommands(): Command[] {
  const { activeModelId, getActiveProvider } = useProviderStore.getState()
  const provider = getActiveProvider()
  if (provider) {
    return provider.models
      .filter(({ id, enabled }) => enabled && id !== activeModelId)
      .map(({ id, name }) => command(name || id, () => chooseModel(provider.id, id)))
  }
  const settings = useSettingsStore.getState()
  // An unknown preset gives an empty list. The label loses a hyphen and eight digits at its end:
  // `some-model-12345678` reads `some-model`, but the whole id is stored.
  return (findPreset(settings.provider)?.defaultModels ?? [])
    .filter(({ id }) => id !== settings.model)
    .map(({ id }) => command(id.replace(/-\d{8}$/, ''), () => settings.updateSettings({ model: id })))
}

function command(name: string, choose: () => void): Command {
  const run = () => {
    choose()
    toast.success(withValue(texts.t('dialog.model', { ns: 'settings' }), name))
  }
  return { label: name, icon: Cpu, run }
}
