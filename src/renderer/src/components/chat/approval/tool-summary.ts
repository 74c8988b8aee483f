/** What a call is about to do, in one text that the user decides on; nothing for tools that are not known here. */
export function formatToolSummary(name: string, input: Record<string, unknown>): string | undefined {
  const text = (field: string, missing = '') => String(input[field] ?? missing)
  const file = text('file_path', text('path'))
  const folder = text('path', '.')
  switch (name) {
    case 'Bash':
      return text('command')
    case 'Write':
      return `Create/overwrite: ${file}`
    case 'Edit':
      return `Edit: ${file}`
    case 'MultiEdit':
      return `Multi-edit: ${file}`
    case 'Read':
      return `Read: ${file}`
    case 'Glob':
      return `Pattern: ${text('pattern')} in ${folder}`
    case 'Grep':
      return `Search: "${text('pattern')}" in ${folder}`
    case 'LS':
      return `List: ${folder}`
    case 'Delete':
      return `Delete: ${file}`
    case 'TaskCreate':
      return `Create task: ${text('subject')}`
    case 'TaskGet':
      return `Get task: #${text('taskId')}`
    case 'TaskUpdate':
      return `Update task: #${text('taskId')}${input.status ? ` → ${text('status')}` : ''}`
    case 'TaskList':
      return 'List all tasks'
    case 'Task':
      if (input.run_in_background) return `${text('name', '?')}: ${text('description')}\n\n${text('prompt')}`
      return `[${text('subagent_type', '?')}] ${text('description')}`
    default:
      return undefined
  }
}

/**
 * Characters that are not seen but change what is seen: some turn the order of the letters round, others make two
 * different commands look the same. They show as their code.
 */
const HIDDEN = /[[\p{Cc}\p{Cf}\u2028\u2029]--[\n\t]]/gv

export function showHidden(text: string): string {
  return text.replace(HIDDEN, (character) => {
    const code = character.codePointAt(0)?.toString(16).toUpperCase().padStart(4, '0')
    return `⟨U+${code}⟩`
  })
}
