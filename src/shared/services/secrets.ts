/**
 * Keys, tokens and passwords in the system's protected storage, each under its owner and field, such as a
 * provider's id and "apiKey". "No entry" is null; a storage that cannot be read fails the request, so that
 * nobody takes a locked keychain for an empty one.
 */
export interface SecretStore {
  get(args: SecretName): string | null
  /**
   * False when the value lasts only until the application quits. A copy that an earlier version left in a
   * file must then stay there, or the user would lose it.
   */
  set(args: SecretName & { value: string }): boolean
  delete(args: SecretName): void
  /** False where the system has no protected storage. */
  isLasting(): boolean
}

export interface SecretEvents {
  /** The system offers no protected storage: what is entered now lasts until the application quits. */
  keptInMemory: Record<string, never>
}

export interface SecretName {
  owner: string
  field: string
}
