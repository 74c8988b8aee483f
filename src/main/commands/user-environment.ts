/**
 * The environment for everything that is started on the user's behalf. An application opened from a dock or a
 * menu does not get the PATH of the user's shell, where nvm, Homebrew or uv have their programs, so that shell
 * is asked for it once.
 */
import { userInfo } from 'node:os'
import { delimiter } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { toDriveFolder } from './network-drives.ts'
import { ownEnvironment } from './own-environment.ts'
import { startCommand } from './start-command.ts'

/**
 * How long a command waits for the shell's answer. What the shell says later, as on a machine that has just been switched
 * on, holds from then on.
 */
const LONGEST_WAIT_MS = 5000
/** A shell that takes longer is waiting for somebody to type. */
const LONGEST_ANSWER_MS = 60_000
const MARK = 'zenthari-path'

let environment: Promise<NodeJS.ProcessEnv> | undefined

export function userEnvironment(): Promise<NodeJS.ProcessEnv> {
  environment ??= readEnvironment()
  return environment
}

/** The folder and the environment in which a command starts that the user has approved. */
export async function userPlace(folder: string | undefined) {
  const [env, cwd] = await Promise.all([userEnvironment(), folder && toDriveFolder(folder)])
  return { env, cwd }
}

async function readEnvironment(): Promise<NodeJS.ProcessEnv> {
  // Nobody sees an editor that a command opens.
  const { EDITOR: _editor, VISUAL: _visual, GIT_EDITOR: _ofGit, ...env } = ownEnvironment()
  if (process.platform === 'win32') return env
  const whole = askShell(env)
    .catch(withoutAnswer)
    .then((shell) => addFolders(env, shell))
  void whole.then(() => {
    environment = whole
  })
  return Promise.race([whole, sleep(LONGEST_WAIT_MS, env)])
}

function addFolders(env: NodeJS.ProcessEnv, shell: string[]): NodeJS.ProcessEnv {
  const own = env.PATH?.split(delimiter) ?? []
  // In a terminal the user may have changed PATH for just this start, for example by activating an environment.
  const folders = env.TERM ? [...own, ...shell] : [...shell, ...own]
  return { ...env, PATH: [...new Set(folders)].join(delimiter) }
}

async function askShell(env: NodeJS.ProcessEnv): Promise<string[]> {
  let answer = ''
  const question = startCommand(`exec "$SHELL" -ilc 'echo; echo ${MARK}; printenv PATH'`, {
    env: { ...env, SHELL: env.SHELL || userInfo().shell || '/bin/sh' },
    stdin: 'ignore',
  })
  question.child.stdout?.on('data', (text) => {
    answer += text
  })
  const timer = setTimeout(() => question.end(0), LONGEST_ANSWER_MS)
  await question.ended.finally(() => clearTimeout(timer))
  return answer.match(new RegExp(`^${MARK}\\n(.+)`, 'm'))?.[1]?.split(delimiter) ?? []
}

function withoutAnswer(error: unknown): string[] {
  console.error('[Shell] The login shell could not be asked for its PATH:', error)
  return []
}
