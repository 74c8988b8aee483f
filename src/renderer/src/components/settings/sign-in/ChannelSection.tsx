/*
 * Draws the sign-in panel for providers that send a one-time code, and runs its steps. The user
 * fills in the application's credentials, picks SMS or e-mail, requests a code and then verifies
 * it. What is typed for recipient and code lives in local state, while the credentials and the
 * connection are read from the provider record. Each request goes through useSignInAction, which
 * supplies the busy flag and the start function for its button. Once the record holds an access
 * token, the panel also offers refreshing the user information and disconnecting.
 */
import { RefreshCw } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { toast } from 'sonner'
import {
  clearProviderChannelAuth,
  refreshProviderChannelUserInfo,
  sendProviderChannelCode,
  verifyProviderChannelCode,
} from '../../../lib/provider-sign-in/provider-auth.ts'
import type { ChannelType, ProviderRecord } from '../../../stores/provider/records.ts'
import { Button } from '../../ui/Button.tsx'
import { Field } from '../../ui/Field.tsx'
import { Input } from '../../ui/Input.tsx'
import { PasswordInput } from '../../ui/PasswordInput.tsx'
import { SegmentedControl } from '../../ui/RadioGroup.tsx'
import { adoptProvider } from '../provider/connection/adopt-provider.ts'
import { changeChannelType, changeCredential } from './channel-edits.ts'
import { SignInStatus } from './SignInStatus.tsx'
import { useSignInAction } from './use-sign-in-action.ts'

/** Signs in with a code that the provider sends by SMS or e-mail. */
export function ChannelSection({ provider }: { provider: ProviderRecord }) {
  const { t } = useTranslation('settings')
  const { id, channel, channelConfig } = provider
  // The channel stored with the provider wins over the configured default, and SMS is the last
  // resort. This is read on mounting only; later changes to the record do not move the selection.
  const [type, setType] = useState<ChannelType>(
    channel?.channelType ?? channelConfig?.defaultChannelType ?? 'sms',
  )
  // Number and address are kept apart and above the fields that show them, so switching the
  // channel back and forth does not lose what was typed.
  const [mobile, setMobile] = useState('')
  const [email, setEmail] = useState('')
  const [code, setCode] = useState('')
  // The token alone decides whether the panel counts as connected; a channel record can exist
  // without one, for instance with just credentials in it.
  const isConnected = Boolean(channel?.accessToken)
  // Rebuilt on each render, so sending and verifying use the same current input. A blank field
  // adds no key at all: "  " trims to an empty string, and spreading that adds nothing. A filled
  // field is passed along whichever channel is selected.
  const recipient = {
    providerId: id,
    channelType: type,
    ...(mobile.trim() && { mobile: mobile.trim() }),
    ...(email.trim() && { email: email.trim() }),
  }

  // The void drops the result of the request, so the hook is handed undefined and not a value it
  // might take for a description or an outcome.
  const sending = useSignInAction(
    provider,
    { done: 'channelCodeSent', failed: 'channelSendFailed' },
    async () => void (await sendProviderChannelCode(recipient)),
  )
  // Verifying needs the same recipient the code was sent to, which is why it spreads recipient and
  // adds only the trimmed code. The provider is adopted last, after the sign-in has succeeded.
  const verifying = useSignInAction(
    provider,
    { done: 'channelVerified', failed: 'channelVerifyFailed' },
    async () => {
      await verifyProviderChannelCode({ ...recipient, code: code.trim() })
      // Reached only if verification did not throw, so after a failure the code stays in the field
      // to be corrected.
      setCode('')
      // Unlike the other two actions, this one passes a result on to the hook: the text from
      // adoptProvider, which the connection test uses as the description of its report.
      return await adoptProvider(id)
    },
  )
  // Asks for the user information again by provider id alone; neither recipient nor code is needed
  // once a token exists.
  const refreshing = useSignInAction(
    provider,
    { done: 'channelUserRefreshed', failed: 'channelUserRefreshFailed' },
    async () => void (await refreshProviderChannelUserInfo(id)),
  )
  // Runs without useSignInAction, since nothing is awaited here and the button needs no busy
  // state.
  const disconnect = () => {
    clearProviderChannelAuth(id)
    toast.success(t('provider.channelDisconnected'))
  }

  return (
    <>
      <Credentials provider={provider} />
      <Field label={t('provider.channelType')}>
        {({ 'aria-labelledby': labelledBy }) => (
          <div>
            <SegmentedControl
              aria-labelledby={labelledBy}
              value={type}
              onValueChange={(next) => {
                // The local state swaps the input field below; the call after it passes the choice
                // on together with the provider record, from which a later mount takes its initial
                // channel.
                setType(next)
                changeChannelType(provider, next)
              }}
              options={[
                { value: 'sms', label: t('provider.channelSms') },
                { value: 'email', label: t('provider.channelEmail') },
              ]}
            />
          </div>
        )}
      </Field>
      {type === 'sms' ? (
        <Field key="sms" label={t('provider.channelMobile')}>
          {(control) => (
            <Input
              {...control}
              type="tel"
              value={mobile}
              placeholder={t('provider.channelMobilePlaceholder')}
              onChange={({ target }) => setMobile(target.value)}
            />
          )}
        </Field>
      ) : (
        <Field key="email" label={t('provider.channelEmailAddress')}>
          {(control) => (
            <Input
              {...control}
              value={email}
              placeholder={t('provider.channelEmailPlaceholder')}
              onChange={({ target }) => setEmail(target.value)}
            />
          )}
        </Field>
      )}
      <Field label={t('provider.channelCode')}>
        {(control) => (
          <div className="flex gap-2">
            <Input
              {...control}
              inputMode="numeric"
              className="flex-1"
              value={code}
              placeholder={t('provider.channelCodePlaceholder')}
              onChange={({ target }) => setCode(target.value)}
            />
            <Button busy={sending.isBusy} onClick={sending.start}>
              {sending.isBusy ? t('provider.channelSending') : t('provider.channelSendCode')}
            </Button>
          </div>
        )}
      </Field>
      <SignInStatus
        label={t('provider.channelLogin')}
        isConnected={isConnected}
        state={isConnected ? t('provider.channelConnected') : t('provider.channelNotConnected')}
      >
        <Button busy={verifying.isBusy} onClick={verifying.start}>
          {verifying.isBusy ? t('provider.channelVerifying') : t('provider.channelVerify')}
        </Button>
        {isConnected && (
          <>
            <Button icon={<RefreshCw />} busy={refreshing.isBusy} onClick={refreshing.start}>
              {refreshing.isBusy ? t('provider.channelRefreshing') : t('provider.channelRefreshUser')}
            </Button>
            <Button variant="ghost" onClick={disconnect}>
              {t('provider.channelDisconnect')}
            </Button>
          </>
        )}
        {isConnected && channel?.userInfo && (
          <pre className="w-full rounded-md border border-line p-2 text-xs whitespace-pre-wrap">
            {JSON.stringify(channel.userInfo, null, 2)}
          </pre>
        )}
      </SignInStatus>
    </>
  )
}

/** The id and the token by which the provider knows the application that signs in. */
function Credentials({ provider }: { provider: ProviderRecord }) {
  // Has no local state: both inputs show what the record holds, and each keystroke goes through
  // changeCredential. The token field gives way to a note only if requiresAppToken is exactly
  // false; when the setting is absent, the field is shown.
  const { t } = useTranslation('settings')
  const { channel, channelConfig } = provider
  // Absent configuration counts as unlocked. When locked, the input is disabled and shows the
  // default id, falling back to the stored one if no default is given.
  const isLocked = channelConfig?.appIdLocked === true
  return (
    <>
      <Field label={t('provider.channelAppId')} description={isLocked && t('provider.channelAppIdLocked')}>
        {(control) => (
          <Input
            {...control}
            disabled={isLocked}
            value={(isLocked && channelConfig.defaultAppId) || channel?.appId || ''}
            placeholder={t('provider.channelAppIdPlaceholder')}
            onChange={({ target }) => changeCredential(provider, 'appId', target.value)}
          />
        )}
      </Field>
      <Field label={t('provider.channelAppToken')}>
        {(control) =>
          channelConfig?.requiresAppToken === false ? (
            <p className="pt-1 text-ink-faint">{t('provider.channelAppTokenOptional')}</p>
          ) : (
            <PasswordInput
              {...control}
              value={channel?.appToken ?? ''}
              placeholder={t('provider.channelAppTokenPlaceholder')}
              onChange={({ target }) => changeCredential(provider, 'appToken', target.value)}
            />
          )
        }
      </Field>
    </>
  )
}
