/**
 * The text of a file, which may still have to be put together: in a file of 10 MB each letter that is typed would
 * otherwise wait for a copy of all others. A plain text is one, too.
 */
export interface FileText {
  readonly length: number
  toString(): string
}

/** `make` is called once at most. */
export function laterText(length: number, make: () => string): FileText {
  let text: string | undefined
  return {
    length,
    toString() {
      text ??= make()
      return text
    },
  }
}

export const isSameText = (one: FileText, other: FileText) => one === other || String(one) === String(other)
