/**
 * cmd.exe leaves out what stands behind the first line break, so the lines of a command stand beside each other, as if they
 * had been typed one after the other. A batch file is no way out: there it would end at the first `npm install`, which is one
 * itself, and run each line of a quoted text as a command.
 */

/** Makes Windows' own programs print UTF-8. `chcp` is named by its place, since a folder may hold a `chcp.bat`. */
const WRITE_UTF8 = '%SystemRoot%\\System32\\chcp.com 65001 >nul'

const NOT_RUN = 'Nothing was run, since cmd.exe takes lines only one by one:'

/** A `set` where a command may begin: a batch file that is written by `echo set A=1> a.bat` sets nothing yet. */
const SET = /(?:^|[&|(]|\bdo)\s*@?set\s+(?:\/\w\s+)?"?([^\s"=]+)=/gi

export function toWindowsLine(command: string): string {
  const lines = command
    // Joins a line that goes on below.
    .replace(/\^\r?\n/g, '')
    .split(/\r?\n/)
    .map((line) => line.trim())
    // Remarks are left out: in a joined line, they would take the commands behind them along.
    .filter((line) => line && !/^@?(rem\b|::|#)/i.test(line))
  if (lines.length > 1) checkLines(lines)
  return lines.map(standAlone).reduce(joinLines, `${WRITE_UTF8} `)
}

/** Puts brackets around an "if" or "for": whatever followed in its line would belong to it. */
const standAlone = (line: string, at: number, { length }: string[]) =>
  at < length - 1 && /(^|[&|])\s*@?(if|for)\b/i.test(line) ? `(${line})` : line

/** A blank before the "&" would end up in the value of a "set". */
const joinLines = (before: string, line: string) => `${before}${/[&|]$/.test(before) ? '' : '&'}${line}`

function checkLines(lines: string[]): void {
  // The lines run as a single one, in which cmd.exe fills in all variables first: no line can use a value that an earlier
  // one sets.
  const changed = new Set<string>()
  for (const line of lines) {
    if (goesOn(line))
      throw new Error(`${NOT_RUN} put a text or a block that goes on over several lines into a file.`)
    const used = [...line.matchAll(/%([^%\s:]+)[%:]/g)].map(([, name = '']) => name)
    const early = used.find((name) => changed.has(name.toLowerCase()))
    if (early)
      throw new Error(
        `${NOT_RUN} %${early}% would not yet have the value that an earlier line gives it. Write the value itself, or run that line first.`,
      )
    changed.add('errorlevel')
    if (/\b(cd|chdir|pushd|popd)\b/i.test(line)) changed.add('cd')
    for (const [, name = ''] of line.matchAll(SET)) changed.add(name.toLowerCase())
  }
}

/**
 * Whether a text or a block goes on in the next line. For cmd.exe, a text in single quotes ends with its line as well: the
 * next one would run as a command.
 */
function goesOn(line: string): boolean {
  const open = line.replace(/"[^"]*"/g, '').replace(/'[^']*'/g, '')
  return /"|[\s=]'/.test(open) || line.endsWith('(')
}
