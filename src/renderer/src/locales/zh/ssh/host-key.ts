/*
 * Chinese warning that a server's key has changed, with the choice to trust it.
 */
import type * as en from '../../en/ssh/host-key.ts'

export const hostKey: typeof en.hostKey = {
  title: '{{name}} 的密钥已改变',
  description:
    '{{host}} 使用了与以前不同的密钥。可能是服务器重新安装过，也可能有人在中间拦截连接。继续之前，请先向服务器的管理员确认。',
  before: '以前',
  now: '现在',
  oneOfSeveral: '此地址对应多台机器：继续同时信任以前的密钥',
  trust: '信任新密钥',
}
