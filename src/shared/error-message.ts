/** The words of whatever was thrown, to put into an answer or before the user. */
export function errorMessage(error: unknown): string {
  return error instanceof Error ? error.message : String(error)
}
