/*
 * Chinese sentences for a model service that fails to answer. They give the cause first and, where
 * the user can act, the next step, such as checking the key, the address or the proxy.
 */
import type { enFailures } from '../en/failures.ts'

/**
 * The type fixes the keys but not the placeholders, so a misspelt placeholder passes the type
 * check. switchedOff and tooLong take {{model}}, unknownModel takes {{model}} and {{service}}, the
 * others take {{service}}.
 */
export const zhFailures: typeof enFailures = {
  noAddress: '{{service}} 还没有地址，请在设置中填写 API 代理地址。',
  switchedOff: '{{model}} 的服务商在工作期间被禁用或删除，请选择其他模型，然后发送「继续」。',
  noCredit: '{{service}} 的余额已用完，请充值或选择其他模型。',
  limitReached: '{{service}} 的用量已达上限，请选择其他模型，或到其网站查看何时恢复。',
  closedRegion: '{{service}} 不向你的网络所在的地区提供服务，请选择其他服务商。',
  signInOver: '你在 {{service}} 的登录已失效，请在设置中重新连接。',
  keyUnreadable: '{{service}} 的 API Key 含有引号等无效字符，请在设置中重新粘贴。',
  keyRefused: '{{service}} 拒绝了你的 API Key，请在设置中检查。',
  proxyFailed: '连接 {{service}} 所用的代理服务器没有转发请求，请检查系统的代理设置。',
  proxyScripted:
    '连接 {{service}} 所用的代理服务器由脚本决定，而此处不会运行该脚本。请在环境变量 HTTPS_PROXY 中指定代理服务器，然后重新启动。',
  wrongClock: '{{service}} 的证书在当前时间无效，请检查这台电脑的日期和时间。',
  intercepted: '应答的不是 {{service}} 本身。请先在浏览器中登录当前网络，或请管理员安装公司的证书。',
  unknownModel: '{{service}} 没有模型 {{model}}，请选择其他模型，或在设置中检查 API 代理地址。',
  tooLong: '{{model}} 无法一次读取这么多内容，请减少发送的内容、选择上下文更大的模型或新建会话。',
  tooManyRequests: '{{service}} 收到的请求过多，请稍等一分钟后重试。',
  outOfOrder: '{{service}} 暂时出现故障，请几分钟后重试。',
  requestRefused: '{{service}} 拒绝了该请求，请选择其他模型或新建会话。',
  noModelServer: '{{service}} 返回的不是模型的回答，请在设置中检查 API 代理地址，末尾可能缺少 /v1 等路径。',
  timedOut: '{{service}} 未能及时回答，请重试。',
  brokeOff: '{{service}} 的回答中断了，请重试。',
  unreachable: '无法连接 {{service}}，请检查网络，并在设置中检查 API 代理地址。',
  answeredWithoutEnd: '{{service}} 的回答迟迟没有结束，已被停止，请重试或选择其他模型。',
  answeredNothing: '{{service}} 返回了空的回答，请重试或选择其他模型。',
}
