/** A start that cannot go on. Its message is one sentence for the user: what is wrong and what to do. */
export class StartError extends Error {
  override readonly name = 'StartError'
  /**
   * The message in Chinese. The error window shows both languages, since the one that its user has chosen may be what cannot
   * be read.
   */
  readonly inChinese: string

  constructor([english, chinese]: Sentence, options?: ErrorOptions) {
    super(english, options)
    this.inChinese = chinese
  }
}

export type Sentence = [english: string, chinese: string]
