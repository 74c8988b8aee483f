/** Reads the few lines of `latest.yml` that matter, in each form in which YAML lets its writers put them. */

/** The first value with this name, also within the list of files. */
export function readScalar(text: string, name: string): string | undefined {
  const value = text.match(new RegExp(`^[ -]*${name}:[ \\t]+(.+)$`, 'm'))?.[1]
  return value === undefined ? undefined : unquote(value.trimEnd())
}

function unquote(value: string): string {
  if (/^".*"$/.test(value)) {
    try {
      return String(JSON.parse(value))
    } catch {
      return value.slice(1, -1)
    }
  }
  return /^'.*'$/.test(value) ? value.slice(1, -1).replaceAll("''", "'") : value
}

/** Answers the notes as plain text. In the file they may have markup, and stand on one line or in an indented block. */
export function readReleaseNotes(text: string): string {
  const block = text.match(
    /^releaseNotes:[ \t]*[|>][+-]?[ \t]*\r?\n((?:[ \t]+.*(?:\r?\n|$)|[ \t]*\r?\n)*)/m,
  )?.[1]
  if (block === undefined) return stripHtmlTags(readScalar(text, 'releaseNotes') ?? '')
  const indent = block.match(/^[ \t]+/)?.[0].length ?? 0
  const lines = block.split(/\r?\n/).map((line) => line.slice(indent))
  return stripHtmlTags(lines.join('\n'))
}

export function stripHtmlTags(text: string): string {
  return text
    .trim()
    .replace(/<\/?h[1-6]>/gi, '\n')
    .replace(/<li>/gi, '• ')
    .replace(/<\/li>/gi, '\n')
    .replace(/<br\s*\/?>/gi, '\n')
    .replace(/<p>/gi, '')
    .replace(/<\/p>/gi, '\n\n')
    .replace(/<[^<>]*>/g, '')
    .replace(/\n{3,}/g, '\n\n')
    .trim()
}
