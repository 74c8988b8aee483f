/** Hands addresses and files to the programs that the user has chosen for them. */
import { spawn } from 'node:child_process'
import { stat } from 'node:fs/promises'
import { resolve } from 'node:path'
import type { Failed } from '#shared/answers.ts'
import { ownEnvironment } from '../commands/own-environment.ts'
import { openFile } from '../read-bytes.ts'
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
 * Opens an address that macOS has sent to the window's browser, taking that for the user's own one. Given back to the
 * system, the address would return for ever. Started by its path, the browser finds the user's own windows by itself.
 * Without an address, as after a click in the Dock, it opens a new window.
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
      // Windows' explorer ends with code 1 even when it has opened the file.
      answer(code && program !== EXPLORER ? `No program is set up to open ${target}.` : ''),
    )
    // On some systems this command ends only with the program that it has started.
    setTimeout(answer, 3000, '').unref()
  })
}

/**
 * Endings of files that systems show and never run; office programs ask before macros run. No other file is opened, since a
 * text may link to a program and call it a picture.
 */
const SHOWN =
  /\.(png|jpe?g|gif|webp|avif|bmp|ico|svg|tiff?|hei[cf]|psd|pdf|docx?|xlsx?|pptx?|ppsx?|od[tsp]|wps|et|dps|ofd|epub|msg|txt|md|csv|mp3|m4a|wav|ogg|opus|flac|mp4|m4v|mov|webm|mkv|avi|zip|rar|7z|tar|gz)$/i

/** Only Windows always goes by the ending. Others look into a file whose ending they do not know. */
async function beginsLikeProgram(path: string): Promise<boolean> {
  if (process.platform === 'win32') return false
  const { file } = await openFile(path)
  try {
    const { buffer, bytesRead } = await file.read(Buffer.alloc(64))
    const start = buffer.toString('latin1', 0, bytesRead)
    return (
      // A table may begin with "MZ", too. Only in programs a zero follows.
      /^MZ.*\0/s.test(start) ||
      ['\x7fELF', '#!'].some((sign) => start.startsWith(sign)) ||
      start.includes('[Desktop Entry]') ||
      // An archive of Java. E-books and others begin with a folder of this name, too.
      /^PK.{28}META-INF\/(?:MANIFEST\.MF|\xfe\xca)/s.test(start)
    )
  } finally {
    await file.close()
  }
}

/** Opens a folder, a picture or a document, and nothing that may be a program. */
export async function openPathOutside(path: string): Promise<Failed | undefined> {
  try {
    const isFolder = (await stat(path)).isDirectory()
    // Some systems start the program to which a link leads, however harmless the link's own name is.
    const real = await realPath(resolve(path))
    const isShown = isFolder
      ? !(process.platform === 'darwin' && /\.app$/i.test(real))
      : SHOWN.test(real) && !(await beginsLikeProgram(real))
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
  // `FileProtocolHandler` knows only the letters of one language, so it gets the address encoded, in plain ASCII.
  if (isAllowedOutside(target)) return ['rundll32', 'url.dll,FileProtocolHandler', new URL(target).href]
  // The explorer takes a comma for the end of a path that has no quotes.
  return [EXPLORER, `"${target}"`]
}
