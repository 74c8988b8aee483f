import { type ChangeEvent, type KeyboardEvent, useEffect, useState } from 'react'
import { toast } from 'sonner'
import { authApi } from '../../stores/auth/account-api.ts'
import { useAuthStore } from '../../stores/auth-store.ts'
import { Button } from '../ui/Button.tsx'
import { Dialog } from '../ui/Dialog.tsx'
import { Input } from '../ui/Input.tsx'
import { isSubmitKey } from '../ui/typing-keys.ts'

const CODE_LENGTH = 6
/** Before another code may be asked for. */
const WAIT_SECONDS = 60

const REASONS: Record<string, string> = { publish: '发布技能需要登录', delete: '删除技能需要登录' }

/** Signs in to the account service, which speaks Chinese only, with a code that it sends by e-mail. */
export function LoginDialog() {
  const isOpen = useAuthStore((state) => state.showLoginDialog)
  // Each opening begins with empty fields, whatever still arrives for the last one.
  const [shown, setShown] = useState({ isOpen, openings: 0 })
  if (isOpen !== shown.isOpen) setShown({ isOpen, openings: shown.openings + Number(isOpen) })
  return <SignIn key={shown.openings} isOpen={isOpen} />
}

function SignIn({ isOpen }: { isOpen: boolean }) {
  const { loginIntent, isLoading, login, closeLoginDialog } = useAuthStore()
  const [email, setEmail] = useState('')
  const [nickname, setNickname] = useState('')
  const [code, setCode] = useState('')

  const signIn = async () => {
    // The code is good for one attempt: a second one would report a failure after the first has succeeded.
    if (isLoading) return
    if (!code) {
      toast.error('请输入验证码')
      return
    }
    const answer = await login(email, code, nickname.trim() || undefined)
    if (answer.success) toast.success('登录成功')
    else toast.error(answer.error || '登录失败')
  }
  const codeRequest = useCodeRequest(email, isOpen)

  return (
    <Dialog
      open={isOpen}
      onOpenChange={closeLoginDialog}
      size="sm"
      title="登录"
      description={REASONS[loginIntent ?? '']}
      onSubmit={() => void signIn()}
      className="grid gap-2.5"
      footer={
        <>
          <Button onClick={closeLoginDialog}>取消</Button>
          <Button type="submit" variant="primary" disabled={isLoading || code.length !== CODE_LENGTH}>
            {isLoading ? '登录中...' : '登录'}
          </Button>
        </>
      }
    >
      <Input
        type="email"
        aria-label="邮箱地址"
        placeholder="邮箱地址"
        value={email}
        onChange={(event) => setEmail(event.target.value)}
        onKeyDown={onEnter(() => codeRequest.isPossible && void codeRequest.send())}
      />
      <Input
        aria-label="昵称"
        placeholder="昵称（可选，首次登录时使用）"
        value={nickname}
        onChange={(event) => setNickname(event.target.value)}
        onKeyDown={onEnter(() => undefined)}
      />
      <div className="flex gap-2">
        <Input
          aria-label="验证码"
          placeholder="6位验证码"
          inputMode="numeric"
          autoComplete="one-time-code"
          className="min-w-0 flex-1 text-center tracking-[0.3em] placeholder:tracking-normal"
          value={code}
          onChange={(event: ChangeEvent<HTMLInputElement>) =>
            setCode(event.target.value.replace(/\D/g, '').slice(0, CODE_LENGTH))
          }
          onKeyDown={onEnter(() => void signIn())}
        />
        <Button className="w-24" disabled={!codeRequest.isPossible} onClick={() => void codeRequest.send()}>
          {codeRequest.label}
        </Button>
      </div>
    </Dialog>
  )
}

function useCodeRequest(email: string, isOpen: boolean) {
  const [isSending, setSending] = useState(false)
  const [isSent, setSent] = useState(false)
  const [secondsLeft, setSecondsLeft] = useState(0)

  useEffect(() => {
    if (!isOpen || !secondsLeft) return
    const timer = setTimeout(() => setSecondsLeft(secondsLeft - 1), 1000)
    return () => clearTimeout(timer)
  }, [isOpen, secondsLeft])

  const send = async () => {
    if (!email.trim()) {
      toast.error('请输入邮箱')
      return
    }
    if (!/^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(email)) {
      toast.error('邮箱格式不正确')
      return
    }
    setSending(true)
    try {
      const { success, error } = await authApi.sendCode(email)
      if (success) {
        toast.success('验证码已发送')
        setSent(true)
        setSecondsLeft(WAIT_SECONDS)
      } else toast.error(error || '发送失败')
    } catch (error) {
      console.error('[Account] No code could be requested:', error)
      toast.error('网络错误')
    } finally {
      setSending(false)
    }
  }
  const waiting = secondsLeft > 0 ? `${secondsLeft}s` : isSent ? '重新发送' : '获取验证码'
  return { isPossible: !isSending && !secondsLeft, label: isSending ? '发送中...' : waiting, send }
}

/** Each field has a use of its own for the key, which would otherwise press the form's button. */
const onEnter = (act: () => void) => (event: KeyboardEvent) => {
  if (!isSubmitKey(event)) return
  event.preventDefault()
  act()
}
