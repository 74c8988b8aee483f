/**
 * What is not seen but changes what is seen: some characters turn the order of the letters round, others make two
 * different commands look the same, and after a long gap nobody expects another word. They show as their code.
 */
const HIDDEN = /((?:[ \t]*\n){5,}|[ \t]{60,})|[[\p{Cc}\p{Cf}\p{DI}\p{Z}\u2800]--[ \n\t]]/gv

/**
 * The address, the file or the program of such a name is not the one that one reads: letters that look like Latin ones stand
 * among these, or make up a part of the name alone. What somebody writes in his own alphabet stays as it is.
 */
const NAME = /[\p{L}\p{M}\p{N}.-]+/gu
const PART = /[^.-]+/g
const LATIN = /[a-z]/i
const LOOKS_ALIKE = /[\p{sc=Cyrl}ΑΒΕΖΗΙΚΜΝΟΡΤΥΧικνορυ\u0250-\u02af\uff10-\uff5a\u{1d400}-\u{1d7ff}]/gu
const ONLY_LOOKS_ALIKE = /^[авеіјкмнорсѕтухԁһӏԛԝ]{2,}$/iu

const showLookAlikes = (text: string) =>
  text.replace(NAME, (name) =>
    LATIN.test(name)
      ? name.replace(PART, (part) =>
          LATIN.test(part) || ONLY_LOOKS_ALIKE.test(part)
            ? part.replace(LOOKS_ALIKE, (letter) => `⟨${nameOf(letter)}⟩`)
            : part,
        )
      : name,
  )

export function showHidden(text: string): string {
  return showLookAlikes(text).replace(HIDDEN, (found, gap?: string) => {
    if (gap === undefined) return `⟨${nameOf(found)}⟩`
    const lines = gap.split('\n').length - 1
    return lines ? `\n⟨${nameOf('\n')} × ${lines}⟩\n` : ` ⟨${nameOf(' ')} × ${gap.length}⟩ `
  })
}

function nameOf(character: string): string {
  return `U+${character.codePointAt(0)?.toString(16).toUpperCase().padStart(4, '0')}`
}
