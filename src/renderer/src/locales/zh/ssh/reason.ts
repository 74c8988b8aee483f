/*
 * Chinese sentences for SSH failures in two tables: reason is keyed by broad error codes,
 * explained by the finer causes that the shared SSH service defines.
 */
import type { SshFailureReason } from '#shared/services/ssh.ts'
import type * as en from '../../en/ssh/reason.ts'

/**
 * NO_CONNECTION and HOST_KEY_CHANGED are complete sentences; the others end in {{error}}, which
 * supplies the detail.
 */
export const reason: typeof en.reason = {
  NO_CONNECTION: '此服务器已被删除，请选择其他工作目录。',
  UNREACHABLE: '无法连接到服务器：{{error}}',
  HOST_KEY_CHANGED: '服务器的密钥已改变，未向其发送任何内容。',
  KEY_UNREADABLE: '无法读取私钥：{{error}}',
  KEY_LOCKED: '私钥口令缺失或错误：{{error}}',
  SIGN_IN_MISSING: '没有可用于登录的密码或密钥：{{error}}',
  SIGN_IN_REFUSED: '服务器不接受此密码或密钥：{{error}}',
  SIGN_IN_OTHER: '服务器要求用其他方式登录：{{error}}',
  CONNECTION_LOST: '连接已中断：{{error}}',
}

/**
 * Typed by the shared union instead of the English texts: a cause added to SshFailureReason fails
 * the type check until it has a sentence here. Placeholders are not checked. With user anna, host
 * db1 and port 22, jumpHostNotSaved names anna@db1:22.
 */
export const explained: Record<SshFailureReason, string> = {
  noSuchHost: '找不到主机 {{host}}，请检查主机地址。',
  notLookedUp: '暂时无法解析 {{host}}，请检查网络。',
  noServer: '{{host}}:{{port}} 上没有 SSH 服务，请检查端口。',
  noNetwork: '当前网络无法到达 {{host}}。',
  noAnswer: '{{host}} 没有响应。',
  notFromJumpHost: '跳板机无法到达 {{host}}:{{port}}。',
  noJumpHost: '跳板机地址「{{text}}」无效，格式为 user@host:22。',
  jumpHostNotSaved: '无法登录跳板机，请先为 {{user}}@{{host}}:{{port}} 保存一个连接。',
  noPassword: '尚未保存 {{user}}@{{host}} 的密码。',
  noAgent: '本机没有运行 SSH Agent。',
  noKeyChosen: '尚未选择私钥文件。',
  noKeyFile: '找不到私钥文件 {{path}}。',
  unknownForm: '{{path}} 是 PPK 格式，请导出为 OpenSSH 私钥后重新选择。',
  publicKey: '{{path}} 是公钥，请选择对应的私钥。',
  noPassphrase: '私钥 {{path}} 需要口令。',
  otherPassphrase: '私钥 {{path}} 的口令不正确。',
  takesNoPasswords: '{{host}} 不接受密码登录，请改用私钥。',
  takesNoKeys: '{{host}} 不接受密钥登录，请改用密码。',
  wantsMore: '{{host}} 还需要一次性验证码等信息，这里无法提供。',
  wantsMoreThanPassword: '{{host}} 还需要一次性验证码等信息，这里无法提供，可以改用私钥。',
  passwordRefused: '{{host}} 不接受用户 {{user}} 的密码。',
  passwordOrCodeRefused: '{{host}} 不接受用户 {{user}} 的密码。如果还需要一次性验证码，请改用私钥。',
  keyRefused: '{{host}} 不接受用户 {{user}} 的私钥。',
  lost: '与 {{host}} 的连接已中断。',
  closed: '{{host}} 关闭了连接。',
  terminalClosed: '服务器关闭了终端。',
  noCommands: '服务器不允许此用户运行命令，无法完成此操作。',
}
