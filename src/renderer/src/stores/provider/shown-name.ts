/**
 * The presets of Chinese services are stored under their Chinese names, which few others can read. Other languages therefore
 * show the English name.
 */
import { texts } from '../../locales/texts.ts'
import { findPreset } from './presets.ts'
import type { ProviderRecord } from './records.ts'

type Named = Pick<ProviderRecord, 'name' | 'builtinId'>

export const shownProviderName = ({ name, builtinId }: Named): string =>
  (texts.language !== 'zh' && findPreset(builtinId)?.englishName) || name

/** All names of a provider, since somebody who searches may know any of them. */
export function providerNames({ name, builtinId }: Named): string[] {
  const preset = findPreset(builtinId)
  return [name, preset?.name ?? '', preset?.englishName ?? '']
}
