/** What is left of the accounts that report it with each answer. In memory only: the next answer tells it anew. */
import { create } from 'zustand'
import type { QuotaInfo } from '#shared/services/api-proxy.ts'
import { ipcClient } from '../base/ipc/ipc-client.ts'

interface QuotaStore {
  /** By the provider's id, or where a request names none by that of its preset. */
  quotaByKey: Record<string, QuotaInfo>
  setQuota(key: string, quota: QuotaInfo): void
  clearQuota(key: string): void
}

export const useQuotaStore = create<QuotaStore>()((set) => ({
  quotaByKey: {},
  setQuota: (key, quota) => set(({ quotaByKey }) => ({ quotaByKey: { ...quotaByKey, [key]: quota } })),
  clearQuota: (key) => set(({ quotaByKey: { [key]: _gone, ...quotaByKey } }) => ({ quotaByKey })),
}))

export function followQuota(): () => void {
  return ipcClient.on('ApiProxy.quotaUpdate', ({ providerId, providerBuiltinId, quota }) =>
    useQuotaStore.getState().setQuota(providerId || providerBuiltinId || quota.type, quota),
  )
}
