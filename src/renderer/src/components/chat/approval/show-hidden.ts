/**
 * What is not seen but changes what is seen: some characters turn the order of the letters round, others make two
 * different commands look the same, and after a long gap nobody expects another word. They show as their code.
 */
const HIDDEN = /((?:[ \t]*\n){5,}|[ \t]{60,})|[[\p{Cc}\p{Cf}\p{DI}\p{Z}\u2800]--[ \n\t]]/gv

export function showHidden(text: string): string {
  return text.replace(HIDDEN, (found, gap?: string) => {
    if (gap === undefined) return `⟨${nameOf(found)}⟩`
    const lines = gap.split('\n').length - 1
    return lines ? `\n⟨${nameOf('\n')} × ${lines}⟩\n` : ` ⟨${nameOf(' ')} × ${gap.length}⟩ `
  })
}

function nameOf(character: string): string {
  return `U+${character.codePointAt(0)?.toString(16).toUpperCase().padStart(4, '0')}`
}
