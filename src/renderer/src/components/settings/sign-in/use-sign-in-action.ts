import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { toast } from 'sonner'
import type { provider as providerTexts } from '../../../locales/en/settings/provider.ts'
import type { ProviderRecord } from '../../../stores/provider/records.ts'
import { explainSignIn } from './explain-sign-in.ts'

interface ActionTexts {
  done: keyof typeof providerTexts
  failed: keyof typeof providerTexts
}

/** Returns a further sentence for the notice of success, if there is one, or false when it could not be done. */
type Action = () => Promise<string | undefined | false>

/** Runs the action of a sign-in button and tells how it ended, even if another provider is shown by then. */
export function useSignInAction(provider: ProviderRecord, { done, failed }: ActionTexts, run: Action) {
  const { t } = useTranslation('settings')
  const [isBusy, setBusy] = useState(false)

  const start = async () => {
    setBusy(true)
    try {
      const description = await run()
      if (description === false) toast.error(t(`provider.${failed}`))
      else toast.success(t(`provider.${done}`), { description })
    } catch (error) {
      // The user has cancelled the sign-in.
      if (error instanceof Error && error.name === 'AbortError') return
      toast.error(t(`provider.${failed}`), { description: explainSignIn(error, provider), duration: 15_000 })
    } finally {
      setBusy(false)
    }
  }
  return { isBusy, start: () => void start() }
}
