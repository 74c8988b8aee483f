/**
 * cmd.exe leaves out what stands behind the first line break, so the lines of a command stand beside each other, as if they
 * had been typed one after the other. A batch file is no way out: there it would end at the first `npm install`, which is one
 * itself, and run each line of a quoted text as a command.
 */

/** Windows' own programs do so only after this. It is named by its place, since a folder may hold a `chcp.bat`. */
const WRITE_UTF8 = '%SystemRoot%\\System32\\chcp.com 65001 >nul'

const NOT_RUN = 'Nothing was run, since cmd.exe takes lines only one by one:'

export function toWindowsLine(command: string): string {
  const lines = command
    // A line that goes on below.
    .replace(/\^\r?\n/g, '')
    .split(/\r?\n/)
    .map((line) => line.trim())
    // A remark would take the commands behind it along.
    .filter((line) => line && !/^@?(rem\b|::)/i.test(line))
  if (lines.length > 1) checkLines(lines)
  return lines.map(standAlone).reduce(joinLines, `${WRITE_UTF8} `)
}

/** Whatever followed an "if" or "for" in its line would belong to it. */
const standAlone = (line: string, at: number, { length }: string[]) =>
  at < length - 1 && /^@?(if|for)\b/i.test(line) ? `(${line})` : line

/** A blank before the sign would end up in the value of a "set". */
const joinLines = (before: string, line: string) => `${before}${/[&|]$/.test(before) ? '' : '&'}${line}`

function checkLines(lines: string[]): void {
  for (const [at, line] of lines.entries()) {
    if ((line.split('"').length - 1) % 2 || line.endsWith('('))
      throw new Error(`${NOT_RUN} put a text or a block that goes on over several lines into a file.`)
    // All variables of a line get their values before its first command runs.
    const [, name] = /^@?set\s+"?([^\s"=]+)=/i.exec(line) ?? []
    const isUsed = (other: string) => other.toLowerCase().includes(`%${name?.toLowerCase()}%`)
    if (name && lines.slice(at + 1).some(isUsed))
      throw new Error(`${NOT_RUN} %${name}% has no value yet when they begin. Write the value itself.`)
  }
}
