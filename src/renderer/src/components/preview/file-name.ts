/** What names a file: its path, and the saved SSH connection on whose machine it lies. */
export interface FileName {
  filePath: string
  sshConnectionId?: string | undefined
}

export const keyOf = ({ filePath, sshConnectionId = '' }: FileName) => `${sshConnectionId}\n${filePath}`

export const shortName = (filePath: string) => filePath.split(/[\\/]/).at(-1) || filePath
