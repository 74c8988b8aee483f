/*
 * Shows how a copy went: a check when it worked, a cross when it failed, and the copy sign in any
 * other case.
 */
import { Check, Copy, X } from 'lucide-react'
import type { Outcome } from '../use-copy.ts'

export function CopyIcon({ outcome }: { outcome: Outcome | undefined }) {
  const Icon = outcome === 'copied' ? Check : outcome === 'failed' ? X : Copy
  return <Icon aria-hidden />
}
