/*
 * Provides the form fields for signing in, with one component for a password and one for a private
 * key. Both show the draft and hand every change up through onChange, so nothing typed is held
 * here. Their buttons look up key files through public-key.ts and run inside useAttempt, which
 * shows that they are busy and turns exceptions into notices. Installing a public key links the
 * two, since it moves the draft from password to key.
 */
import { Copy } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { toast } from 'sonner'
import { errorMessage } from '#shared/error-message.ts'
import type { SshConnection } from '#shared/services/ssh.ts'
import { ipcClient } from '../../../base/ipc/ipc-client.ts'
import { fileFailure } from '../../../locales/file-failure.ts'
import { texts } from '../../../locales/texts.ts'
import { Button } from '../../ui/Button.tsx'
import { Field } from '../../ui/Field.tsx'
import { Input } from '../../ui/Input.tsx'
import { PasswordInput } from '../../ui/PasswordInput.tsx'
import { Tooltip } from '../../ui/Tooltip.tsx'
import type { DraftProps } from './connection-draft.ts'
import { findKeyFolder, findPublicKey } from './public-key.ts'

/**
 * The connection is null while a new one is being entered. The install button then does nothing
 * and its tooltip says to save first, because the host is given a connection id and not the draft.
 */
export function PasswordField({
  connection,
  draft,
  onChange,
}: DraftProps & { connection: SshConnection | null }) {
  const { t } = useTranslation('ssh', { keyPrefix: 'form' })
  const { isBusy, attempt } = useAttempt()

  /** Puts the public key on the server. This signs in with the saved connection, not with what stands in the form. */
  const install = (connectionId: string) =>
    attempt(async () => {
      // Tries the key named in the draft first. An empty path gives an empty string without any
      // reading, and the next line searches the usual names.
      const chosen = draft.privateKeyPath && (await findPublicKey(draft.privateKeyPath))
      // Also reached when the chosen key has no readable .pub file or an empty one. The key
      // installed may thus be another than the chosen one, which is why its path is written to the
      // draft at the end.
      const key = chosen || (await findPublicKey(''))
      if (!key) return tellNoKey()
      const request = { connectionId, publicKey: key.text }
      const answer = await ipcClient.invoke('SshService.installPublicKey', request)
      // Expected failures come back in the answer, and exceptions go to useAttempt. Returning here
      // leaves the draft on password, so the form does not switch to a key that the server has not
      // accepted.
      if (answer.error !== undefined) return void toast.error(fileFailure(answer))
      toast.success(t('publicKeyInstalled'))
      // Changes only the draft. The saved connection keeps its way of signing in until the form is
      // saved.
      onChange({ authType: 'privateKey', privateKeyPath: key.privateKeyPath })
    })

  return (
    <Field label={t('password')}>
      {(control) => (
        <div className="machine-form-row">
          <PasswordInput
            {...control}
            value={draft.password}
            placeholder={connection ? '••••••••' : t('passwordPlaceholder')}
            onChange={({ target }) => onChange({ password: target.value })}
          />
          <Tooltip content={connection ? t('installWithSaved') : t('saveBeforeInstallKey')}>
            <Button
              busy={isBusy}
              aria-disabled={!connection}
              onClick={() => connection && void install(connection.id)}
            >
              {t('installPublicKey')}
            </Button>
          </Tooltip>
        </div>
      )}
    </Field>
  )
}

/**
 * The path field is read-only, so the path changes only by picking a file or by copying a key that
 * was found.
 */
export function PrivateKeyFields({ draft, onChange }: DraftProps) {
  const { t } = useTranslation('ssh', { keyPrefix: 'form' })
  const { isBusy, attempt } = useAttempt()

  const browse = () =>
    attempt(async () => {
      // No filter, since key files have no extension of their own.
      const proposal = { filters: [], defaultPath: await findKeyFolder() }
      // Without a path in the answer, the draft keeps the one it had.
      const { path } = await ipcClient.invoke('FsService.selectFile', proposal)
      if (path) onChange({ privateKeyPath: path })
    })
  const copy = () =>
    attempt(async () => {
      // Unlike installing, this does not fall back to another key when a path is chosen: the user
      // would otherwise paste a public key that does not fit the private one. With an empty path,
      // the usual names are tried in order.
      const key = await findPublicKey(draft.privateKeyPath)
      if (!key) return tellNoKey(draft.privateKeyPath)
      await navigator.clipboard.writeText(key.text)
      toast.success(t('publicKeyCopied'))
      // Fills in the private key that belongs to the copied text, so that the connection will sign
      // in with the matching half.
      if (!draft.privateKeyPath) onChange({ privateKeyPath: key.privateKeyPath })
    })

  return (
    <>
      <Field label={t('privateKey')}>
        {(control) => (
          <div className="machine-form-row">
            <Input
              {...control}
              readOnly
              value={draft.privateKeyPath}
              placeholder={t('privateKeyPlaceholder')}
            />
            <Button onClick={() => void browse()}>{t('selectKeyFile')}</Button>
            <Button variant="ghost" icon={<Copy aria-hidden />} busy={isBusy} onClick={() => void copy()}>
              {t('autoLoadPublicKey')}
            </Button>
          </div>
        )}
      </Field>
      <Field label={t('passphrase')}>
        {(control) => (
          <PasswordInput
            {...control}
            value={draft.passphrase}
            placeholder={t('passphrasePlaceholder')}
            onChange={({ target }) => onChange({ passphrase: target.value })}
          />
        )}
      </Field>
    </>
  )
}

/** Shows that there is no public key, as for somebody who has always used passwords. */
function tellNoKey(privateKeyPath = ''): void {
  // Called from handlers and not while rendering, so it takes its texts from the shared instance
  // instead of the hook. With a path such as /keys/box the notice names /keys/box.pub, the file
  // that was looked for; without one it shows a general text.
  const t = texts.getFixedT(null, 'ssh', 'form')
  const description = privateKeyPath ? `${privateKeyPath}.pub` : t('noPublicKey')
  toast.error(t('publicKeyLoadFailed'), { description })
}

/**
 * Wraps an action so that callers can drop its promise: exceptions become notices and do not
 * travel on. The finally block also runs after an early return inside the action, so the button
 * does not stay busy when no key was found. Each component that calls this has its own flag.
 */
function useAttempt() {
  const [isBusy, setBusy] = useState(false)
  const attempt = async (action: () => Promise<void>) => {
    setBusy(true)
    try {
      await action()
    } catch (error) {
      toast.error(errorMessage(error))
    } finally {
      setBusy(false)
    }
  }
  return { isBusy, attempt }
}
