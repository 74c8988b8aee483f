/** Looks for a Chromium-family browser: `CHROMIUM_PATH`, then PATH, then the usual places of the system. */
import { accessSync, constants, statSync } from 'node:fs'
import { homedir } from 'node:os'
import { delimiter, join } from 'node:path'
import { StartError } from '../../start-error.ts'

const COMMANDS = [
  'chromium',
  'chromium-browser',
  'google-chrome-stable',
  'google-chrome',
  'microsoft-edge',
  'brave-browser',
]

const MAC_APPLICATIONS = ['Google Chrome', 'Chromium', 'Microsoft Edge', 'Brave Browser']

const WINDOWS_PROGRAMS = [
  'Google\\Chrome\\Application\\chrome.exe',
  'Microsoft\\Edge\\Application\\msedge.exe',
  'Chromium\\Application\\chrome.exe',
  'BraveSoftware\\Brave-Browser\\Application\\brave.exe',
]

export function findBrowser(env: NodeJS.ProcessEnv = process.env): string | undefined {
  // A path that the user has set is the user's word: when it is wrong, no other browser takes its place.
  if (env.CHROMIUM_PATH) return isProgram(env.CHROMIUM_PATH) ? env.CHROMIUM_PATH : undefined
  return candidates(env).find(isProgram)
}

export function requireBrowser(): string {
  const program = findBrowser()
  if (program) return program
  const { CHROMIUM_PATH } = process.env
  throw new StartError(
    CHROMIUM_PATH
      ? [
          `There is no browser at ${CHROMIUM_PATH}: correct the variable CHROMIUM_PATH or remove it, and start again.`,
          `${CHROMIUM_PATH} 处没有浏览器。请改正或删除环境变量 CHROMIUM_PATH，然后重新启动。`,
        ]
      : [
          'Zenthari needs a browser to show its window: install Chromium, Chrome or Edge, or name one in CHROMIUM_PATH, and start again.',
          'Zenthari 需要浏览器来显示窗口。请安装 Chromium、Chrome 或 Edge，或在环境变量 CHROMIUM_PATH 中指定一个，然后重新启动。',
        ],
  )
}

function candidates(env: NodeJS.ProcessEnv): string[] {
  if (process.platform === 'darwin') {
    return ['/Applications', join(homedir(), 'Applications')].flatMap((folder) =>
      MAC_APPLICATIONS.map((name) => join(folder, `${name}.app`, 'Contents', 'MacOS', name)),
    )
  }
  if (process.platform === 'win32') {
    const folders = [env.ProgramFiles, env['ProgramFiles(x86)'], env.LOCALAPPDATA]
    return folders.flatMap((folder) =>
      folder ? WINDOWS_PROGRAMS.map((program) => join(folder, program)) : [],
    )
  }
  const folders = [...(env.PATH ?? '').split(delimiter), '/usr/bin', '/usr/local/bin', '/snap/bin']
  return COMMANDS.flatMap((command) => folders.map((folder) => join(folder, command)))
}

/** A folder can have such a name, and its right to be entered is the same one. */
export function isProgram(path: string): boolean {
  try {
    accessSync(path, constants.X_OK)
    return statSync(path).isFile()
  } catch {
    return false
  }
}
