/**
 * Commands that go on until somebody stops them: servers, watchers, and whatever follows a log. What counts is the
 * programs that a line runs, and not the words that stand in it.
 */
export function isLikelyLongRunningCommand(line: string): boolean {
  const statements = readStatements(line)
  const isWaitedFor = statements.some(({ commands }) => commands.includes('wait'))
  return statements.some(({ commands, isBehind }) => (!isBehind || isWaitedFor) && commands.some(goesOn))
}

const goesOn = (command: string): boolean => {
  if (/ --(help|version)\b/.test(command)) return false
  const program = command.replace(STARTER, '')
  return program === command ? LONG_RUNNING.some((pattern) => pattern.test(command)) : goesOn(program)
}

/** What may stand before a program. One that ends it after a while, such as `timeout`, is not among them. */
const STARTER =
  /^(?:[({!]+ ?|\S*\/(?=\S)|\w+=\S* |(?:then|else|do|sudo|env|exec|command|nohup|setsid|time|npx|bunx|cross-env)(?: -\S+)* |(?:npm|pnpm|yarn) (?:exec|dlx) (?:-- )?|(?:uv|poetry|pipenv) run |python[\d.]* -m (?=uvicorn|gunicorn|flask))/

/** Options of a package manager, which may stand before the name of the script. */
const OPTIONS = '(?: (?:--(?:prefix|cwd|dir|filter|workspace)|-[CFw])[ =]\\S+| -\\S+)*'

/**
 * Scripts that end by themselves, such as `dev:build`. Any other that a project has added goes on, as `dev:frontend` and
 * `dev-server` do: a server that is waited for would hold its agent for ten minutes.
 */
const ENDING =
  '(?:\\S*:|-)(build|check|types|typecheck|lint|format|setup|install|generate|migrate|seed|reset|clean|stop|down)(?![\\w-])'

const LONG_RUNNING = [
  `(npm|pnpm|yarn|bun)${OPTIONS}( run)?${OPTIONS} (watch|(dev|start|serve|preview)(?!${ENDING}))([:-]\\S+)?(?![\\w:-])`,
  '(next|nuxt|astro) (dev|start|preview)\\b',
  'vite( -| dev\\b| serve\\b| preview\\b|$)',
  'webpack( .*)? serve\\b',
  '(webpack|rollup|esbuild|tsc|sass|tailwindcss|node|tsx|deno|bun|jest|vitest|mocha)( .*)? --watch(all)?\\b(?!=false)',
  '(tsc|webpack|rollup|babel|sass|tailwindcss|mocha)( .*)? -w\\b',
  '(webpack-dev-server|nodemon|ts-node-dev|http-server|live-server|serve|uvicorn|gunicorn)(?![\\w:-])',
  '(ng|nx|vue-cli-service|mkdocs|jekyll|hugo|hexo|gatsby|wrangler|expo) (serve|server|develop|dev|start)\\b',
  '(cargo|dotnet) watch\\b',
  'docker[ -]compose( .*)? up\\b(?!.* (-d|--detach)\\b)',
  '(kubectl|docker|docker-compose)( .*)? logs( .*)? (-\\w*f\\w*|--follow)\\b',
  '(tail|journalctl)( .*)? (-\\w*f\\w*|--follow)\\b',
  'python[\\d.]*( .*)? -m http\\.server\\b',
  '(python[\\d.]*( .*)? )?manage\\.py runserver\\b',
  'php( .*)? -S ',
  'flask( .*)? run\\b',
  'rails (s|server)\\b',
].map((pattern) => new RegExp(`^${pattern}`, 'i'))

interface Statement {
  /**
   * Commands that are joined by pipes, "&&" or "||", each with its words as the program gets them, but with "_" for a blank
   * within a word.
   */
  commands: string[]
  /** The statement ends with "&", so the shell does not wait for it. */
  isBehind: boolean
}

/** What is quoted or escaped belongs to its word, and so do redirections such as `2>&1`. */
const TOKEN = /(?:'[^']*'|"(?:\\.|[^"\\])*"|\\.|[<>]&|&>|[^\s;&|'"\\])+|&&|\|\|?|[;&\n]/gs
const SCRIPT = /\b(?:ba|z)?sh -\w*c (['"])(.*?)\1/gs
/** Texts that are written into a file this way often tell how a server is started. */
const HERE_DOCUMENT = /(?<!<)(<<-?\s*(['"]?)([\w-]+)\2[^\n]*\n).*?(?<=\n)[\t ]*\3(?=\n|$)/gs

function readStatements(line: string): Statement[] {
  const statements: Statement[] = []
  let commands: string[] = []
  let words: string[] = []
  let isComment = false
  const shell = line.replaceAll('\\\n', ' ').replace(HERE_DOCUMENT, '$1').replace(SCRIPT, '$2')
  for (const [token] of `${shell}\n`.matchAll(TOKEN)) {
    if (token.startsWith('#')) isComment = true
    if (isComment && token !== '\n') continue
    if (!/^[;&|\n]+$/.test(token)) {
      words.push(token.replace(/(['"])(.*?)\1/gs, '$2').replace(/\s/g, '_'))
      continue
    }
    if (words.length) commands.push(words.join(' '))
    words = []
    if (token.startsWith('|') || token === '&&') continue
    statements.push({ commands, isBehind: token === '&' })
    commands = []
    isComment = false
  }
  return statements
}
