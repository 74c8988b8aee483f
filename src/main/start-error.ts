/** A start that cannot go on. Its message is one sentence for the user: what is wrong and what to do. */
export class StartError extends Error {
  override readonly name = 'StartError'
}
