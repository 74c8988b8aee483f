/** Hands addresses and files to the programs that the user has chosen for them. */
import { spawn } from 'node:child_process'
import { stat } from 'node:fs/promises'
import { resolve } from 'node:path'
import type { Failed } from '#shared/answers.ts'
import { ownEnvironment } from '../commands/own-environment.ts'
import { realPath } from '../real-path.ts'

const EXPLORER = 'explorer'
const ALLOWED = ['http:', 'https:', 'mailto:']

/** Addresses come from model answers and previews: any other scheme could start any program. */
export function isAllowedOutside(url: string): boolean {
  return ALLOWED.includes(URL.parse(url)?.protocol ?? '')
}

/** Answers an empty text, or what went wrong. */
export function openOutside(target: string): Promise<string> {
  return start(openCommand(target), target)
}

/**
 * Opens what a Mac has brought to the window's browser: the system takes that for the user's own one, and would bring it
 * back for ever. Started by its path, the browser looks for the user's own by itself. Without an address it is asked for a
 * new window, as by a click in the Dock.
 */
export function openInOwnBrowser(program: string, address: string): Promise<string> {
  const isPage = ['http:', 'https:', 'file:'].includes(URL.parse(address)?.protocol ?? '')
  return start(isPage ? [program, address] : [program], address)
}

function start([program, ...args]: [string, ...string[]], target: string): Promise<string> {
  const child = spawn(program, args, {
    // The program that opens belongs to the user and outlives this application.
    detached: true,
    stdio: 'ignore',
    env: ownEnvironment(),
    windowsVerbatimArguments: program === EXPLORER,
  })
  child.unref()
  return new Promise((answer) => {
    child.once('error', () => answer(`${program} is missing, so ${target} cannot be opened.`))
    child.once('exit', (code) =>
      // It says 1 whatever has become of it.
      answer(code && program !== EXPLORER ? `No program is set up to open ${target}.` : ''),
    )
    // Some systems answer only when the program that they started has ended.
    setTimeout(answer, 3000, '').unref()
  })
}

/**
 * What systems show and never run, by the endings that tell them what a file is. Whoever has written a text chooses which
 * file it calls a picture.
 */
const SHOWN =
  /\.(png|jpe?g|gif|webp|avif|bmp|ico|svg|tiff?|hei[cf]|pdf|docx|xlsx|pptx|od[tsp]|txt|md|csv|mp3|m4a|wav|ogg|opus|flac|mp4|m4v|mov|webm|mkv|avi)$/i

/** A folder, a picture or a document. */
export async function openPathOutside(path: string): Promise<Failed | undefined> {
  try {
    const isFolder = (await stat(path)).isDirectory()
    // By a link with a harmless name, some systems start the program behind it.
    const real = await realPath(resolve(path))
    const isShown = isFolder ? !(process.platform === 'darwin' && /\.app$/i.test(real)) : SHOWN.test(real)
    if (!isShown) return { error: `${real} may be a program.`, code: 'MAY_RUN' }
    const error = await openOutside(isFolder ? resolve(path) : real)
    return error ? { error } : undefined
  } catch (error) {
    const { message, code } = error as NodeJS.ErrnoException
    return { error: message, ...(code && { code }) }
  }
}

function openCommand(target: string): [string, ...string[]] {
  if (process.platform === 'darwin') return ['open', target]
  if (process.platform !== 'win32') return ['xdg-open', target]
  // The handler of addresses knows only the letters of one language: of an address, its encoded form has no others.
  if (isAllowedOutside(target)) return ['rundll32', 'url.dll,FileProtocolHandler', new URL(target).href]
  // Without quotes a comma would end the path.
  return [EXPLORER, `"${target}"`]
}
