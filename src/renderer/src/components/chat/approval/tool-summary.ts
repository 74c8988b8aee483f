import type { TFunction } from 'i18next'
import { nameBot, nameChat } from '../../bots/name-chat.ts'

/** What a call is about to do, in one text that the user decides on; nothing for tools that are not known here. */
export function formatToolSummary(
  name: string,
  input: Record<string, unknown>,
  t: TFunction<'chat'>,
): string | undefined {
  const text = (field: string, missing = '') => String(input[field] ?? missing)
  switch (name) {
    case 'Bash':
      return text('command')
    case 'Write':
    case 'Edit':
    case 'MultiEdit':
    case 'Read':
    case 'Delete':
      return t(`permission.summaries.${name}`, { file: text('file_path', text('path')) })
    case 'Glob':
    case 'Grep':
    case 'LS':
      return t(`permission.summaries.${name}`, { pattern: text('pattern'), folder: text('path', '.') })
    case 'TaskCreate':
      return t('permission.summaries.TaskCreate', { subject: text('subject') })
    case 'TaskGet':
      return t('permission.summaries.TaskGet', { taskId: text('taskId') })
    case 'TaskUpdate': {
      const status = input.status ? ` → ${text('status')}` : ''
      return t('permission.summaries.TaskUpdate', { taskId: text('taskId'), status })
    }
    case 'TaskList':
      return t('permission.summaries.TaskList')
    case 'Task':
      if (input.run_in_background) return `${text('name', '?')}: ${text('description')}\n\n${text('prompt')}`
      return `[${text('subagent_type', '?')}] ${text('description')}`
    case 'PluginSendMessage':
    case 'FeishuSendImage':
    case 'FeishuSendFile':
    case 'FeishuAtMember': {
      const place = `${nameBot(input.plugin_id)} → ${nameChat(input.plugin_id, input.chat_id)}`
      return `${place}\n\n${text('content', text('file_path', text('text')))}`
    }
    case 'PluginReplyMessage':
      return `${nameBot(input.plugin_id)}\n\n${text('content')}`
    default:
      return undefined
  }
}

/**
 * What is not seen but changes what is seen: some characters turn the order of the letters round, others make two
 * different commands look the same, and after a long gap nobody expects another word. They show as their code.
 */
const HIDDEN = /((?:[ \t]*\n){5,}|[ \t]{60,})|[[\p{Cc}\p{Cf}\p{DI}\p{Z}\u2800]--[ \n\t]]/gv

export function showHidden(text: string): string {
  return text.replace(HIDDEN, (found, gap?: string) => {
    if (gap === undefined) return `⟨${nameOf(found)}⟩`
    const lines = gap.split('\n').length - 1
    return lines ? `\n⟨${nameOf('\n')} × ${lines}⟩\n` : ` ⟨${nameOf(' ')} × ${gap.length}⟩ `
  })
}

function nameOf(character: string): string {
  return `U+${character.codePointAt(0)?.toString(16).toUpperCase().padStart(4, '0')}`
}
