/*
 * Chinese texts for the outcome of connecting to a provider in the settings, from the model now in
 * use to the cause of a failure.
 */
import type * as en from '../../en/settings/connection.ts'

/**
 * noCredit says that the key is valid, unlike keyRefused, so the user tops up instead of copying
 * the key again. unreachableByProxy points to the proxy settings, unreachable to the API address.
 */
export const connection: typeof en.connection = {
  nowUsed: '对话现在使用 {{model}}。',
  stillOff: '启用 {{service}} 后，即可在对话中使用其模型。',
  brokenKey: '此 API Key 含有无效字符，请重新完整复制。',
  closedRegion: '{{service}} 不向你的网络所在的地区提供服务，请选择其他服务商。',
  keyRefused: '{{service}} 拒绝了此 API Key，请到该服务商的账户页面重新复制。',
  noAddress: '{{service}} 还没有地址，请在「API 代理地址」中填写。',
  noCredit: 'API Key 有效，但 {{service}} 的余额已用完，请充值。',
  proxyFailed: '通往 {{service}} 的代理拒绝了请求，请检查系统的代理设置。',
  unknownModel: '{{service}} 没有模型 {{model}}，请检查 API 代理地址，或获取模型列表后选择其他模型。',
  noCatalogue: '{{service}} 在此地址没有提供模型列表，请检查 API 代理地址，或手动添加模型。',
  tooManyRequests: '{{service}} 收到的请求过多，请稍等一分钟后重试。',
  outOfOrder: '{{service}} 暂时出现故障，请几分钟后重试。',
  requestRefused: '{{service}} 拒绝了该请求，请换一个模型重试。',
  noModelServer: '此地址上没有模型服务，请检查 API 代理地址。',
  timedOut: '{{service}} 未能及时回答，请检查网络和 API 代理地址。',
  brokeOff: '与 {{service}} 的连接中断了，请重试。',
  unreachable: '无法连接 {{service}}，请检查网络和 API 代理地址。',
  unreachableByProxy: '无法连接 {{service}}，请检查网络和系统的代理设置。',
  offline: '这台电脑没有连接网络，请连接后重试。',
}
