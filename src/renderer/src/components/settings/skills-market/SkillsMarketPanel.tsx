/*
 * Settings panel for the skills market: it takes the API key, tests it and sums up what is set.
 * The key lives in the settings store, where the field writes it and from where both field and
 * summary read it. The test button gets only the fact that a key exists; testMarket fetches the
 * key itself from the store when it runs, and tells the outcome in a toast.
 */
import { KeyRound, ExternalLink as Outside, RefreshCw, WandSparkles } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { toast } from 'sonner'
import { errorMessage } from '#shared/error-message.ts'
import { ipcClient } from '../../../base/ipc/ipc-client.ts'
import { withValue } from '../../../locales/combine.ts'
import { texts } from '../../../locales/texts.ts'
import { recallSettingsSecrets, useSettingsStore } from '../../../stores/settings-store.ts'
import { explainSkillFailure } from '../../../stores/skills/explain-skill-failure.ts'
import { MARKET_DOMAIN, openMarketSite } from '../../skills/market-site.ts'
import { Button } from '../../ui/Button.tsx'
import { Field } from '../../ui/Field.tsx'
import { PasswordInput } from '../../ui/PasswordInput.tsx'
import { PanelHeading } from '../page/PanelHeading.tsx'

/** The page that explains the key. It is the Chinese one, since most people who read it are Chinese. */
const KEY_PAGE = '/zh/docs/api'

/**
 * Each change of the key is trimmed and stored at once, so input of blanks alone leaves an empty
 * key and keeps the test button disabled. The summary shows a fixed row of eight dots, which gives
 * away neither the key nor its length.
 */
export function SkillsMarketPanel() {
  const { t } = useTranslation('settings', { keyPrefix: 'skillsmarket' })
  // Selects the key alone, so changes to other settings do not render the panel again.
  const key = useSettingsStore((state) => state.skillsMarketApiKey)
  return (
    <>
      <PanelHeading title={t('title')}>{t('subtitle')}</PanelHeading>
      <div className="ui-form">
        <div className="ui-field">
          <span>{t('provider')}</span>
          <div className="flex items-center gap-1.5">
            <WandSparkles aria-hidden className="size-3.5" />
            <b className="font-medium">SkillsMP</b>
            <Button
              size="sm"
              variant="ghost"
              icon={<Outside aria-hidden />}
              onClick={() => void openMarketSite()}
            >
              {MARKET_DOMAIN}
            </Button>
          </div>
          <div className="text-xs text-ink-faint">{t('skillsmpInfo')}</div>
        </div>
        <Field
          label={
            <>
              <KeyRound aria-hidden className="mr-1.5 inline size-3.5 align-[-2px] text-ink-faint" />
              {t('apiKey')}
            </>
          }
          description={t('apiKeyDesc')}
        >
          {(control) => (
            <div className="flex gap-2">
              <PasswordInput
                {...control}
                value={key}
                placeholder={t('apiKeyPlaceholder')}
                // Copied from a web page, a key often comes with the blanks around it.
                onChange={({ target }) =>
                  useSettingsStore.getState().updateSettings({ skillsMarketApiKey: target.value.trim() })
                }
              />
              <Button icon={<Outside aria-hidden />} onClick={() => void openMarketSite(KEY_PAGE)}>
                {t('getApiKey')}
              </Button>
            </div>
          )}
        </Field>
        <TestMarket hasKey={key !== ''} />
      </div>
      <section className="mt-5 rounded-md bg-sunken p-3.5 text-xs">
        <h3 className="mb-1 text-sm font-medium">{t('configSummary')}</h3>
        <div>
          <b className="font-medium">{withValue(t('provider'))}</b>
          SkillsMP
        </div>
        <div>
          <b className="font-medium">{withValue(t('apiKey'))}</b>
          {key ? '••••••••' : t('notSet')}
        </div>
      </section>
    </>
  )
}

/**
 * Holds only the busy state of the button. The result of the test does not come back here, since
 * testMarket reports it itself.
 */
function TestMarket({ hasKey }: { hasKey: boolean }) {
  const { t } = useTranslation('settings', { keyPrefix: 'skillsmarket' })
  const [isTesting, setTesting] = useState(false)
  // The busy state is cleared without a finally because testMarket catches its own failures.
  // Should it ever let an error through, the button would stay busy.
  const test = async () => {
    setTesting(true)
    await testMarket()
    setTesting(false)
  }
  return (
    <div className="ui-field">
      <div />
      <div>
        <Button
          icon={<RefreshCw aria-hidden />}
          busy={isTesting}
          disabled={!hasKey}
          onClick={() => void test()}
        >
          {t(isTesting ? 'testing' : 'test')}
        </Button>
      </div>
      <div className="text-xs text-ink-faint">{t('testDesc')}</div>
    </div>
  )
}

/** Tells whether the key works. The skills that come with the application need none, so listing them proves nothing. */
async function testMarket(): Promise<void> {
  // Recalling the secrets is inside the try too, so a failure there is reported as a failed test.
  try {
    // Must finish before the key is read. The key is then taken with getState, which gives the
    // store's value at that moment rather than one from an earlier render.
    await recallSettingsSecrets()
    // Asks for five entries at most, since the list itself is not shown.
    const answer = await ipcClient.invoke('SkillsService.listMarketSkills', {
      provider: 'skillsmp',
      limit: 5,
      apiKey: useSettingsStore.getState().skillsMarketApiKey,
    })
    // A failure may come back as an answer instead of a rejected call. Throwing sends it to the
    // catch below, so that every failure ends in the same toast.
    if (answer.error !== undefined) throw new Error(explainSkillFailure(answer))
    // An answer marked offline carries no error of its own, yet it counts as a failed test.
    if (answer.offline) throw new Error(explainSkillFailure(answer.offline))
    // The count is the total that the answer states, not the number of entries asked for.
    toast.success(texts.t('skillsmarket.testSuccess', { ns: 'settings', count: answer.total }))
  } catch (error) {
    toast.error(texts.t('skillsmarket.testFailed', { ns: 'settings', error: errorMessage(error) }))
  }
}
