/*
 * Shows the sign-in form and runs its two steps: asking for a code by e-mail, then logging in with
 * it. The auth store decides whether the dialog is open and whether a login is running, while the
 * typed fields live in the form itself. The code request keeps its own state in a hook, which
 * hands the form a label, a permission to send and the sending function. Results and failures of
 * both steps appear as toasts.
 */
import { type KeyboardEvent, useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { toast } from 'sonner'
import { authApi } from '../../stores/auth/account-api.ts'
import { useAuthStore } from '../../stores/auth-store.ts'
import { Button } from '../ui/Button.tsx'
import { Dialog } from '../ui/Dialog.tsx'
import { Field } from '../ui/Field.tsx'
import { Input } from '../ui/Input.tsx'
import { isSubmitKey } from '../ui/typing-keys.ts'

/**
 * Typed text is reduced to digits and cut to this length, so "12 34-567" becomes "123456"; the
 * submit button stays disabled until that many are there.
 */
const CODE_LENGTH = 6
/** How long the user waits before another code may be asked for. */
const WAIT_SECONDS = 60

/** Signs in to the account service with a code that it sends by e-mail. */
export function LoginDialog() {
  const isOpen = useAuthStore((state) => state.showLoginDialog)
  // Each opening gets a new form with empty fields. An answer that still arrives for the last one can't fill it.
  const [shown, setShown] = useState({ isOpen, openings: 0 })
  // Setting state while rendering makes React render again at once, and the comparison keeps that
  // from looping. Only an opening raises the count: open gives 1, close leaves 1, the next open
  // gives 2. The form therefore keeps its key, and its contents, while it closes.
  if (isOpen !== shown.isOpen) setShown({ isOpen, openings: shown.openings + Number(isOpen) })
  return <SignIn key={shown.openings} isOpen={isOpen} />
}

function SignIn({ isOpen }: { isOpen: boolean }) {
  const { t } = useTranslation('layout', { keyPrefix: 'account' })
  const { t: common } = useTranslation('common')
  const loginIntent = useAuthStore((state) => state.loginIntent)
  const isLoading = useAuthStore((state) => state.isLoading)
  // Read without subscribing, since these are only called and never drawn.
  const { login, closeLoginDialog } = useAuthStore.getState()
  const [email, setEmail] = useState('')
  const [nickname, setNickname] = useState('')
  const [code, setCode] = useState('')

  const signIn = async () => {
    // The code is good for one attempt: a second one would report a failure after the first has succeeded.
    if (isLoading) return
    // The button is disabled for an incomplete code, but Enter in the code field calls this
    // function directly and can arrive with an empty one.
    if (!code) {
      toast.error(t('codeMissing'))
      return
    }
    // A nickname of nothing but spaces trims to an empty string and is passed as undefined.
    const answer = await login(email, code, nickname.trim() || undefined)
    if (answer.success) toast.success(t('signedIn'))
    else toast.error(answer.error || t('signInFailed'))
  }
  const codeRequest = useCodeRequest(email, isOpen)

  return (
    <Dialog
      open={isOpen}
      onOpenChange={closeLoginDialog}
      size="sm"
      title={t('signIn')}
      description={(loginIntent === 'publish' || loginIntent === 'delete') && t(`reason.${loginIntent}`)}
      onSubmit={signIn}
      className="grid gap-2.5"
      footer={
        <>
          <Button onClick={closeLoginDialog}>{common('action.cancel')}</Button>
          <Button type="submit" variant="primary" disabled={isLoading || code.length !== CODE_LENGTH}>
            {isLoading ? t('signingIn') : t('signIn')}
          </Button>
        </>
      }
    >
      <Field label={t('email')}>
        {(control) => (
          <Input
            {...control}
            type="email"
            value={email}
            onChange={(event) => setEmail(event.target.value)}
            onKeyDown={onEnter(() => codeRequest.isPossible && void codeRequest.send())}
          />
        )}
      </Field>
      <Field label={t('nickname')}>
        {(control) => (
          <Input
            {...control}
            placeholder={t('nicknameHint')}
            value={nickname}
            onChange={(event) => setNickname(event.target.value)}
            onKeyDown={onEnter(() => undefined)}
          />
        )}
      </Field>
      <Field label={t('code')}>
        {(control) => (
          <div className="flex gap-2">
            <Input
              {...control}
              placeholder={t('codeHint')}
              inputMode="numeric"
              autoComplete="one-time-code"
              className="min-w-0 flex-1 text-center tracking-[0.3em] placeholder:tracking-normal"
              value={code}
              onChange={(event) => setCode(event.target.value.replace(/\D/g, '').slice(0, CODE_LENGTH))}
              onKeyDown={onEnter(() => void signIn())}
            />
            <Button
              className="w-24"
              disabled={!codeRequest.isPossible}
              onClick={() => void codeRequest.send()}
            >
              {codeRequest.label}
            </Button>
          </div>
        )}
      </Field>
    </Dialog>
  )
}

/**
 * Holds the state of asking for a code: sending, sent at least once, and the seconds until the
 * next request. It belongs to one form, so a new key on that form starts all three afresh.
 */
function useCodeRequest(email: string, isOpen: boolean) {
  const { t } = useTranslation('layout', { keyPrefix: 'account' })
  const [isSending, setSending] = useState(false)
  const [isSent, setSent] = useState(false)
  const [secondsLeft, setSecondsLeft] = useState(0)

  useEffect(() => {
    // Each tick is a timeout of its own: setting 59 after 60 runs the effect again, which plans
    // 58, until 0 plans nothing. Closing the dialog clears the pending tick through the cleanup.
    if (!isOpen || !secondsLeft) return
    const timer = setTimeout(() => setSecondsLeft(secondsLeft - 1), 1000)
    return () => clearTimeout(timer)
  }, [isOpen, secondsLeft])

  const send = async () => {
    if (!email.trim()) {
      toast.error(t('emailMissing'))
      return
    }
    if (!/^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(email)) {
      toast.error(t('emailWrong'))
      return
    }
    setSending(true)
    try {
      const { success, error } = await authApi.sendCode(email)
      // The wait begins only after a success; a refused or failed request can be repeated at once.
      if (success) {
        toast.success(t('codeSent'))
        setSent(true)
        setSecondsLeft(WAIT_SECONDS)
      } else toast.error(error || t('sendFailed'))
    } catch (error) {
      console.error('[Account] No code could be requested:', error)
      toast.error(t('networkError'))
    } finally {
      // Runs after a thrown error too; otherwise the button would stay disabled with its sending
      // label.
      setSending(false)
    }
  }
  // Without a request under way, a running wait comes first, as "42s"; after it the text depends
  // on whether this form has already had a code sent.
  const waiting = secondsLeft > 0 ? `${secondsLeft}s` : t(isSent ? 'sendAgain' : 'getCode')
  return { isPossible: !isSending && !secondsLeft, label: isSending ? t('sending') : waiting, send }
}

/** Each field has its own use for Enter, which would otherwise press the form's button. */
const onEnter = (act: () => void) => (event: KeyboardEvent) => {
  if (!isSubmitKey(event)) return
  // Stops the browser from submitting the form, so that only `act` runs.
  event.preventDefault()
  act()
}
