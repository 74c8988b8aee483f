/** The skill that is about to be installed: what was found in it, and how far its review is. */
import { create } from 'zustand'
import type { SkillRisk, SkillScanResult } from '#shared/services/skills.ts'

export type SkillReview =
  | { state: 'running'; text: string }
  /** `risks` holds what the model found. */
  | { state: 'done'; passed: boolean; risks: SkillRisk[] }
  /** There was no review, for this `reason`, which is no approval. With `isOffered`, the user can start one. */
  | { state: 'missing'; reason: string; isOffered?: true }

export interface PendingInstall {
  name: string
  /** An installed skill of this name is replaced, by the shared one or by an earlier version. */
  replaces: boolean
  /** The earlier version that is brought back. */
  version?: number | undefined
  isInstalling: boolean
  scan: SkillScanResult | undefined
  review: SkillReview
  /** Why it cannot be shown, or could not be installed. */
  error: string | undefined
}

interface InstallState {
  pending: PendingInstall | null
  begin(install: Pick<PendingInstall, 'name' | 'replaces' | 'version'>): void
  note(change: Partial<PendingInstall>): void
  end(): void
}

export const useInstallStore = create<InstallState>()((set) => ({
  pending: null,
  begin: (install) =>
    set({
      pending: {
        ...install,
        isInstalling: false,
        scan: undefined,
        review: { state: 'running', text: '' },
        error: undefined,
      },
    }),
  note: (change) => set(({ pending }) => ({ pending: pending && { ...pending, ...change } })),
  end: () => set({ pending: null }),
}))

/** All that was found, by the scan and by the model. */
export const risksOf = ({ scan, review }: PendingInstall): SkillRisk[] => [
  ...(scan?.risks ?? []),
  ...(review.state === 'done' ? review.risks : []),
]
