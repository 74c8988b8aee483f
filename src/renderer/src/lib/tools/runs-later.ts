/**
 * Files out of which programs later run commands that nobody has been asked about: git with its next call, be it that of a
 * shell's prompt, and the desktop or a shell with the next sign-in. No user has a folder worked on for the sake of these
 * files.
 */
import { isInside, namesBelow } from './tool-paths.ts'

interface Place {
  workingFolder: string | undefined
  home: string | undefined
}

export function runsLater(path: string, { workingFolder, home }: Place): boolean {
  const names = namesBelow(path, '')
  // Any folder with a HEAD is taken for a repository, whose settings name commands.
  if (names.includes('.GIT') || names.at(-1) === 'HEAD') return true
  // A user who has chosen a folder in such a place wants it changed.
  const isChosen = isInside(path, workingFolder) && !isInside(home ?? '', workingFolder)
  if (isChosen || !isInside(path, home)) return false
  const [first = ''] = namesBelow(path, home)
  return first.startsWith('.') || SYSTEM_FOLDERS.includes(first)
}

const SYSTEM_FOLDERS = ['LIBRARY', 'APPDATA']
