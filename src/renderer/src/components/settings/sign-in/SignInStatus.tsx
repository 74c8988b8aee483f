import type { ReactNode } from 'react'
import { Badge } from '../../ui/Badge.tsx'
import { Field } from '../../ui/Field.tsx'

interface SignInStatusProps {
  label: string
  isConnected: boolean
  /** In words. */
  state: string
  account?: ReactNode
  note?: ReactNode
  /** The buttons that sign in, renew or sign out. */
  children: ReactNode
}

export function SignInStatus({ label, isConnected, state, account, note, children }: SignInStatusProps) {
  return (
    <Field label={label} description={note}>
      {({ 'aria-labelledby': labelledBy }) => (
        // biome-ignore lint/a11y/useSemanticElements: a fieldset would bring a frame and a legend
        <div role="group" aria-labelledby={labelledBy} className="space-y-1">
          <div className="flex min-h-7 items-center gap-2">
            <Badge tone={isConnected ? 'success' : undefined}>{state}</Badge>
            {account && <span className="min-w-0 truncate text-ink-soft">{account}</span>}
          </div>
          <div className="flex flex-wrap gap-2">{children}</div>
        </div>
      )}
    </Field>
  )
}
