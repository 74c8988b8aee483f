/**
 * The environment for everything that is started on the user's behalf. An application opened from a dock or a
 * menu does not get the PATH of the user's shell, where nvm, Homebrew or uv have their programs, so that shell
 * is asked for it once.
 */
import { userInfo } from 'node:os'
import { delimiter } from 'node:path'
import { fileURLToPath } from 'node:url'
import { startCommand } from './start-command.ts'

const LIMIT_MS = 5000
const MARK = 'zenthari-path'
const APPLICATION = fileURLToPath(new URL('../../..', import.meta.url))

let environment: Promise<NodeJS.ProcessEnv> | undefined

export function userEnvironment(): Promise<NodeJS.ProcessEnv> {
  environment ??= readEnvironment()
  return environment
}

async function readEnvironment(): Promise<NodeJS.ProcessEnv> {
  // What npm has added for the start of this application is not the user's: neither its variables, which nvm
  // refuses to work with, nor its folders in PATH, where a Node of another version comes first.
  const env = Object.fromEntries(Object.entries(process.env).filter(([name]) => !name.startsWith('npm_')))
  const own = (process.env.PATH ?? '').split(delimiter)
  const shell = process.platform === 'win32' ? [] : await askShell(env).catch(withoutAnswer)
  // In a terminal the user may have changed PATH for just this start, for example by activating an environment.
  const folders = env.TERM ? [...own, ...shell] : [...shell, ...own]
  const path = folders.filter((folder) => !folder.startsWith(APPLICATION))
  return { ...env, ...NOT_FROM_HERE, PATH: [...new Set(path)].join(delimiter) }
}

/** On Windows, "git status" would else start a git.bat that somebody has put into the folder. */
const NOT_FROM_HERE = process.platform === 'win32' ? { NoDefaultCurrentDirectoryInExePath: '1' } : {}

async function askShell(env: NodeJS.ProcessEnv): Promise<string[]> {
  let answer = ''
  const question = startCommand(`exec "$SHELL" -ilc 'echo; echo ${MARK}; printenv PATH'`, {
    env: { ...env, SHELL: env.SHELL || userInfo().shell || '/bin/sh' },
    stdin: 'ignore',
  })
  question.child.stdout?.on('data', (text) => {
    answer += text
  })
  const timer = setTimeout(() => question.end(0), LIMIT_MS)
  await question.ended.finally(() => clearTimeout(timer))
  return answer.match(new RegExp(`^${MARK}\\n(.+)`, 'm'))?.[1]?.split(delimiter) ?? []
}

function withoutAnswer(error: unknown): string[] {
  console.error('[Shell] The login shell could not be asked for its PATH:', error)
  return []
}
