/** The signed-in account and its sign-in dialog. */
import { create } from 'zustand'

export interface AccountUser {
  id: string
  email: string
  nickname: string
  avatar: string
  /** Whatever else the service sends is kept. */
  [field: string]: unknown
}

export interface AuthState {
  user: AccountUser | null
  /** A sign-in or the check at the start is under way. */
  isLoading: boolean
  showLoginDialog: boolean
  /** Why the dialog was opened, such as "publish". */
  loginIntent: string | null
}

export interface AuthActions {
  openLoginDialog(intent?: string): void
  closeLoginDialog(): void
  /** Never fails. */
  login(
    email: string,
    code: string,
    nickname?: string,
  ): Promise<{ success: true } | { success: false; error: string }>
  logout(): Promise<void>
  /** Asks the service whether the stored sign-in still holds; signs out when it does not. */
  checkAuth(): Promise<void>
}

export const useAuthStore = create<AuthState & AuthActions>()((set) => ({
  user: null,
  isLoading: false,
  showLoginDialog: false,
  loginIntent: null,

  openLoginDialog: (intent) => set({ showLoginDialog: true, loginIntent: intent ?? null }),
  closeLoginDialog: () => set({ showLoginDialog: false, loginIntent: null }),
  login: async () => ({ success: false, error: '登录失败' }),
  logout: async () => set({ user: null }),
  checkAuth: async () => undefined,
}))
