/** An error that the service reports within its answer. */
export class ProviderRequestError extends Error {
  override readonly name = 'ProviderRequestError'
  readonly errorType: string
  constructor({ type, message }: { type: string; message: string }) {
    super(message || 'Unknown API error')
    this.errorType = type
  }
}
