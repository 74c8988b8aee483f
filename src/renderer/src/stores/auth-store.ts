/** The signed-in account and its sign-in dialog. */
import { create } from 'zustand'
import { createJSONStorage, persist } from 'zustand/middleware'
import type { Done, Failed } from '#shared/answers.ts'
import { texts } from '../locales/texts.ts'
import { type AccountUser, authApi } from './auth/account-api.ts'

export interface AuthState {
  user: AccountUser | null
  /** There is a service to sign in to. */
  hasService: boolean
  /** A sign-in or the check at the start is under way. */
  isLoading: boolean
  showLoginDialog: boolean
  /** Why the dialog was opened, such as "publish". */
  loginIntent: string | null
}

export interface AuthActions {
  openLoginDialog(intent?: string): void
  closeLoginDialog(): void
  /** Answers the reason of a failure, and never throws. */
  login(email: string, code: string, nickname?: string): Promise<Done | Failed>
  logout(): Promise<void>
  /** Asks the service whether the stored sign-in still holds, and signs out when it does not say so. */
  checkAuth(): Promise<void>
}

export const useAuthStore = create<AuthState & AuthActions>()(
  persist(
    (set, get) => ({
      user: null,
      hasService: false,
      isLoading: false,
      showLoginDialog: false,
      loginIntent: null,

      openLoginDialog: (intent) => set({ showLoginDialog: true, loginIntent: intent ?? null }),
      closeLoginDialog: () => set({ showLoginDialog: false, loginIntent: null }),

      async login(email, code, nickname) {
        set({ isLoading: true })
        try {
          const { success, user, error } = await authApi.login(email, code, nickname)
          if (!success || !user)
            return { success: false, error: error || texts.t('account.signInFailed', { ns: 'layout' }) }
          set({ user })
          get().closeLoginDialog()
          return { success: true }
        } catch (error) {
          console.error('[Account] Sign-in failed:', error)
          return { success: false, error: texts.t('account.networkError', { ns: 'layout' }) }
        } finally {
          set({ isLoading: false })
        }
      },

      async logout() {
        set({ user: null })
        await authApi
          .logout()
          .catch((error) => console.error('[Account] The sign-in could not be removed:', error))
      },

      async checkAuth() {
        // Signing in is offered even when `settings.json` names an address that cannot be used: otherwise nobody would
        // notice the mistake.
        set({ hasService: await authApi.hasService().catch(() => true) })
        const token = await readToken()
        if (!token) return
        set({ isLoading: true })
        const profile = await authApi.getProfile().catch((error) => {
          console.error('[Account] The sign-in could not be checked:', error)
          return { success: false, user: undefined }
        })
        set({ isLoading: false })
        // The user has signed in or out during the check, which then no longer counts.
        if ((await readToken()) !== token) return
        if (profile.success && profile.user) set({ user: profile.user })
        else await get().logout()
      },
    }),
    {
      name: 'zenthari-auth',
      skipHydration: true,
      storage: createJSONStorage(() => localStorage),
      partialize: ({ user }) => ({ user }),
    },
  ),
)

/** A protected storage that is locked says nothing about the sign-in, which then stays as it is. */
async function readToken(): Promise<string | null> {
  try {
    return await authApi.getToken()
  } catch (error) {
    console.error('[Account] The sign-in could not be read:', error)
    return null
  }
}
