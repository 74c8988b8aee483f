/** Where all paths begin: "/", or the drives of Windows. */
import { execFile } from 'node:child_process'
import { homedir } from 'node:os'
import { parse } from 'node:path'
import { promisify } from 'node:util'

export async function listDrives(): Promise<string[]> {
  if (process.platform !== 'win32') return ['/']
  // Windows is asked, since trying each letter could take minutes: a network drive that is out of reach lets everybody wait.
  const command = ['-NoProfile', '-Command', '[Environment]::GetLogicalDrives()']
  const { stdout } = await promisify(execFile)('powershell', command, { windowsHide: true }).catch(
    (error) => {
      console.warn('[Files] The drives could not be listed:', error)
      return { stdout: '' }
    },
  )
  return stdout.match(/[A-Z]:\\/g) ?? [parse(homedir()).root]
}
