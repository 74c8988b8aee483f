import type { ChannelAuth, ChannelType, ProviderRecord } from '../../../stores/provider/records.ts'
import { useProviderStore } from '../../../stores/provider-store.ts'

/** Another application is another login: the present one ends with the first changed character. */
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
