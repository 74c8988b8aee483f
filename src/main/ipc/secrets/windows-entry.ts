/**
 * An entry of Windows' protected storage. `@napi-rs/keyring`, which opens those of the other systems, needs a library that
 * Windows does not bring along.
 */
import keytar from '@github/keytar'

export function openWindowsEntry(account: string) {
  // Windows knows an entry by one name, "ACCOUNT.Zenthari". This package makes it of two parts, with a slash between them.
  const [owner = '', field = ''] = `${account}.Zenthari`.split('/')
  return {
    async getSecret(): Promise<Buffer | null> {
      const text = await keytar.getPassword(owner, field)
      return text === null ? null : Buffer.from(text)
    },
    setSecret: (secret: Buffer) => keytar.setPassword(owner, field, secret.toString()),
    deleteCredential: () => keytar.deletePassword(owner, field),
  }
}
