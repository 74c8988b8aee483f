/*
 * Fields for the OAuth settings of one provider, each edit going straight to the provider store.
 * The component holds no draft: it shows the config found in its provider prop, and a change
 * builds a complete new oauthConfig and hands it to updateProvider. An edit therefore shows once
 * the parent renders again with the changed record.
 */
import { useTranslation } from 'react-i18next'
import type { OAuthConfig, ProviderRecord } from '../../../stores/provider/records.ts'
import { useProviderStore } from '../../../stores/provider-store.ts'
import { Field } from '../../ui/Field.tsx'
import { Input } from '../../ui/Input.tsx'
import { NumberInput } from '../../ui/NumberInput.tsx'
import { Switch } from '../../ui/Switch.tsx'

/**
 * Used while a provider has no oauthConfig. The first edit then stores these empty strings
 * together with the changed field.
 */
const EMPTY: OAuthConfig = { authorizeUrl: '', tokenUrl: '', clientId: '' }

/** Where and how to sign in, for services of the user's own. */
export function OAuthSettings({ provider }: { provider: ProviderRecord }) {
  const { t } = useTranslation('settings')
  const config = provider.oauthConfig ?? EMPTY

  // An undefined value removes the field instead of storing it: the former entry is taken out
  // first, and spreading false adds nothing. The test is for undefined alone, so false for usePkce
  // and an empty clientId are both kept.
  const change = (field: keyof OAuthConfig, value: string | number | boolean | undefined) => {
    const { [field]: _former, ...others } = config
    const oauthConfig = { ...others, ...(value !== undefined && { [field]: value }) } as OAuthConfig
    useProviderStore.getState().updateProvider(provider.id, { oauthConfig })
  }
  // An emptied redirectPath is handed on as undefined and so loses its key, while the other fields
  // are stored as empty strings.
  const text = (
    field: 'clientId' | 'authorizeUrl' | 'tokenUrl' | 'scope' | 'redirectPath',
    label: string,
    placeholder: string,
  ) => (
    <Field label={label}>
      {(control) => (
        <Input
          {...control}
          spellCheck={false}
          value={config[field] ?? ''}
          placeholder={placeholder}
          onChange={({ target }) =>
            change(field, field === 'redirectPath' ? target.value || undefined : target.value)
          }
        />
      )}
    </Field>
  )

  // PKCE counts as on unless usePkce is exactly false, so a config without the field shows the
  // switch on.
  return (
    <>
      <h4 className="col-span-full">{t('provider.oauthSettings')}</h4>
      {config.clientIdLocked ? (
        <Field label={t('provider.oauthClientId')}>
          {() => <p className="pt-1 text-ink-faint">{t('provider.oauthClientIdLocked')}</p>}
        </Field>
      ) : (
        text('clientId', t('provider.oauthClientId'), t('provider.oauthClientIdPlaceholder'))
      )}
      {text('authorizeUrl', t('provider.oauthAuthorizeUrl'), 'https://auth.example.com/authorize')}
      {text('tokenUrl', t('provider.oauthTokenUrl'), 'https://auth.example.com/token')}
      {text('scope', t('provider.oauthScope'), t('provider.oauthScopePlaceholder'))}
      {text('redirectPath', t('provider.oauthRedirectPath'), '/auth/callback')}
      <Field label={t('provider.oauthRedirectPort')}>
        {(control) => (
          <NumberInput
            {...control}
            isOptional
            max={65_535}
            className="w-28"
            value={config.redirectPort}
            placeholder="0"
            onValueChange={(port) => change('redirectPort', port)}
          />
        )}
      </Field>
      <Field label={t('provider.oauthUsePkce')}>
        {(control) => (
          <Switch
            {...control}
            className="mt-1.5"
            checked={config.usePkce !== false}
            onCheckedChange={(usePkce) => change('usePkce', usePkce)}
          />
        )}
      </Field>
    </>
  )
}
