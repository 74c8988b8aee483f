/** The text from the last dot, in lower case: a file called ".env" has the extension ".env". */
export function extensionOf(name: string): string {
  const dot = name.lastIndexOf('.')
  return dot < 0 ? '' : name.slice(dot).toLowerCase()
}

/**
 * Reads a list such as "*.ts, src/**" or "*.{ts,tsx}" and answers whether a file belongs to it, by its path below
 * the searched folder.
 */
export function createIncludeFilter(include = ''): (path: string) => boolean {
  // Only between braces does a comma not separate.
  const parts = include.match(/(?:\{[^{}]*\}|[^,])+/g) ?? []
  const tests = parts
    .map((part) => part.trim())
    .filter(Boolean)
    .map(readPart)
  return (path) => {
    if (!tests.length) return true
    const relative = path.replaceAll('\\', '/').toLowerCase()
    const name = relative.slice(relative.lastIndexOf('/') + 1)
    return tests.some((test) => test(relative, name))
  }
}

function readPart(part: string): (relative: string, name: string) => boolean {
  const pattern = part
    .replaceAll('\\', '/')
    .replace(/^\.\//, '')
    .replace(/^\*\*\//, '')
    .toLowerCase()
  // A plain name may hold braces, or be an extension alone.
  const isPlain = !/[*?]/.test(pattern)
  const expression = new RegExp(`^${translate(pattern)}$`, 's')
  return (relative, name) =>
    expression.test(relative) ||
    expression.test(name) ||
    (isPlain && [name, relative, extensionOf(name)].includes(pattern))
}

function translate(pattern: string): string {
  return pattern.replace(/\{([^{}]*)\}|\*\*\/|\*\*|[^\w/]/g, (token, choices?: string) => {
    if (choices !== undefined)
      return `(?:${choices
        .split(',')
        .map((choice) => translate(choice.trim()))
        .join('|')})`
    if (token === '**/') return '(?:.*/)?'
    if (token === '**') return '.*'
    if (token === '*') return '[^/]*'
    return token === '?' ? '.' : `\\${token}`
  })
}
