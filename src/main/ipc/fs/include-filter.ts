/** The text from the last dot, in lower case: a file called ".env" has the extension ".env". */
export function extensionOf(name: string): string {
  const dot = name.lastIndexOf('.')
  return dot < 0 ? '' : name.slice(dot).toLowerCase()
}

/**
 * Reads a list such as "*.ts, src/**" and answers whether a file belongs to it, by its path below the searched
 * folder. Commas always separate and braces mean nothing, since models write lists in both ways.
 */
export function createIncludeFilter(include = ''): (path: string) => boolean {
  const tests = include
    .split(',')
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
  if (pattern.startsWith('*.') && !pattern.includes('/')) {
    return (_relative, name) => extensionOf(name) === pattern.slice(1)
  }
  if (!/[*?]/.test(pattern)) {
    return (relative, name) => [name, relative, extensionOf(name)].includes(pattern)
  }
  const expression = new RegExp(`^${pattern.replace(/\*\*|[^\w/]/g, translate)}$`, 's')
  return (relative, name) => expression.test(relative) || expression.test(name)
}

function translate(token: string): string {
  if (token === '**') return '.*'
  if (token === '*') return '[^/]*'
  return token === '?' ? '.' : `\\${token}`
}
