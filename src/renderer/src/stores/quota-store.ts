/**
 * How much of their quota provider accounts have left, where the service reports it with each answer. In memory only, since
 * the next answer tells it anew.
 */
import { create } from 'zustand'
import type { QuotaInfo } from '#shared/services/api-proxy.ts'
import { ipcClient } from '../base/ipc/ipc-client.ts'

interface QuotaStore {
  /** By the id of the provider, or of its preset where a request names no provider. */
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
