import type { ChannelAuth, ChannelType, ProviderRecord } from '../../../stores/provider/records.ts'
import { useProviderStore } from '../../../stores/provider-store.ts'

/** A sign-in belongs to one application, so the first changed character of its id or token ends the present one. */
export function changeCredential(provider: ProviderRecord, field: 'appId' | 'appToken', value: string): void {
  if (field === 'appId' && provider.channelConfig?.appIdLocked) return
  const channel = channelOf(provider)
  if (channel[field] === value) return
  const { accessToken, userInfo, ...kept } = channel
  store(provider, { ...kept, [field]: value })
}

export function changeChannelType(provider: ProviderRecord, channelType: ChannelType): void {
  store(provider, { ...channelOf(provider), channelType })
}

const channelOf = ({ channel, channelConfig }: ProviderRecord): ChannelAuth =>
  channel ?? { appId: '', appToken: '', channelType: channelConfig?.defaultChannelType ?? 'sms' }

const store = ({ id }: ProviderRecord, channel: ChannelAuth) =>
  useProviderStore.getState().updateProvider(id, { channel })
