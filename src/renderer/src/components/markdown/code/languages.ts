/** Which languages code is coloured in, and how models and files name them. */

/** Further names that models give to languages, besides the endings of files. */
const LANGUAGE_ALIASES = new Map([
  ['shell', 'bash'],
  ['console', 'bash'],
  ['golang', 'go'],
  ['c++', 'cpp'],
  ['make', 'makefile'],
  ['html', 'markup'],
  ['htm', 'markup'],
  ['xml', 'markup'],
  ['svg', 'markup'],
  ['text', 'plaintext'],
])

/** A name that is not known comes back in lower case; its code stays without colours. */
export function normalizeLanguage(name?: string): string {
  const known = name?.trim().toLowerCase() || 'plaintext'
  return LANGUAGE_ALIASES.get(known) ?? languageOf.get(known) ?? known
}

const EXTENSIONS: Record<string, string> = {
  typescript: 'ts',
  tsx: 'tsx',
  javascript: 'js',
  jsx: 'jsx',
  python: 'py',
  rust: 'rs',
  go: 'go',
  json: 'json',
  css: 'css',
  scss: 'scss',
  less: 'less',
  html: 'html htm',
  xml: 'xml svg',
  markdown: 'md mdx',
  yaml: 'yaml yml',
  toml: 'toml',
  bash: 'sh bash zsh env',
  sql: 'sql',
  graphql: 'graphql gql',
  c: 'c h',
  cpp: 'cpp cxx cc hpp',
  java: 'java',
  kotlin: 'kt kts',
  ruby: 'rb',
  php: 'php',
  swift: 'swift',
  docker: 'dockerfile',
  makefile: 'makefile',
  r: 'r',
  lua: 'lua',
  dart: 'dart',
  ini: 'ini conf',
}

const languageOf = new Map(
  Object.entries(EXTENSIONS).flatMap(([language, endings]) =>
    endings.split(' ').map((ending) => [ending, language] as const),
  ),
)

/** The language of a file, by what follows its path's last dot; "text" when that tells nothing. */
export function detectLang(path: string): string {
  const extension = path.includes('.') ? path.slice(path.lastIndexOf('.') + 1).toLowerCase() : ''
  return languageOf.get(extension) ?? 'text'
}
