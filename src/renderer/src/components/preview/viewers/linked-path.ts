import { joinFsPath } from '../../../base/ipc/fs-path.ts'

/**
 * The file that a text means by the address of a picture or link; nothing for one that must not be opened: on
 * Windows a path that begins with a computer's name would offer that computer the user's sign-in.
 */
export function findLinkedPath(address: string, textPath: string): string | undefined {
  const isFile = /^file:/i.test(address)
  const url = isFile ? URL.parse(address) : null
  if (isFile && url?.hostname !== '') return undefined
  const path = decode((url?.pathname ?? address).replace(/[?#].*/s, '')).replace(/^[/\\](?=[A-Za-z]:)/, '')
  const file = path.replace(LINE, '')
  // "app.ts:42" names a line of a file, and "localhost:3000" does not.
  const named = file.includes('.') ? file : path
  if (!path || /^[/\\]{2}|^[A-Za-z][A-Za-z\d+.-]+:/.test(named)) return undefined
  if (/^(?:[/\\]|[A-Za-z]:)/.test(file)) return file
  const folder = textPath.replace(/[^/\\]*$/, '')
  return joinFsPath(folder, file)
}

/** The heading or line that an address names, as in "app.ts#L42", "app.ts:42:7" and "app.ts:42-50". */
export function findLinkedPlace(address: string): string | undefined {
  const line = LINE.exec(address)?.[1]
  return line ? `L${line}` : address.split('#')[1]
}

const LINE = /:(\d+)(?:[:-]\d+)*$/

function decode(path: string): string {
  try {
    return decodeURIComponent(path)
  } catch {
    // A name with a lone "%" was not encoded.
    return path
  }
}
