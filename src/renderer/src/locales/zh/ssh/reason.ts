import type * as en from '../../en/ssh/reason.ts'

export const reason: typeof en.reason = {
  NO_CONNECTION: '此连接已被删除。',
  UNREACHABLE: '无法连接到服务器：{{error}}',
  HOST_KEY_CHANGED: '服务器的密钥已改变，未向其发送任何内容。',
  KEY_UNREADABLE: '无法读取私钥：{{error}}',
  KEY_LOCKED: '私钥口令缺失或错误：{{error}}',
  SIGN_IN_MISSING: '没有可用于登录的密码或密钥：{{error}}',
  SIGN_IN_REFUSED: '服务器不接受此密码或密钥：{{error}}',
  SIGN_IN_OTHER: '服务器要求用其他方式登录：{{error}}',
  CONNECTION_LOST: '连接已中断：{{error}}',
}
