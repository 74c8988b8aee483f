const SAMPLE = 8000

/** Changed as if it were a text, a program or a text in UTF-16 would be destroyed. */
export function checkText(path: string, content: string): void {
  if (content.slice(0, SAMPLE).includes('\0'))
    throw new Error(`${path} is a binary file or a text in UTF-16. Use Bash to inspect or convert it.`)
}
