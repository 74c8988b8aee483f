import { toast } from 'sonner'
import type { enNotices } from '../../locales/en/notices.ts'
import { texts } from '../../locales/texts.ts'
import { useUIStore } from '../../stores/ui-store.ts'

/** Why no model can be asked, and what the user can do about it, both as keys of texts. */
export interface ModelRefusal {
  reason: 'noProvider' | 'addressMissing' | 'signInMissing' | 'botsProviderOff'
  hint: keyof typeof enNotices.signIn.hints
}

export const describeRefusal = ({ reason, hint }: ModelRefusal) => ({
  title: texts.t(`signIn.${reason}`, { ns: 'notices' }),
  description: texts.t(`signIn.hints.${hint}`, { ns: 'notices' }),
})

/** Shows the refusal as a notice, with a button that leads to the providers. */
export function tellRefusal(refusal: ModelRefusal): void {
  const { title, description } = describeRefusal(refusal)
  const label = texts.t('dialog.configureProviders', { ns: 'settings' })
  const onClick = () => useUIStore.getState().openSettingsPage('provider')
  toast.error(title, { description, action: { label, onClick } })
}
