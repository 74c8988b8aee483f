/**
 * Invisible characters and long gaps, which show as their code. Some characters reverse the order of the letters, others
 * make two different commands look the same, and after a long gap nobody expects another word.
 */
const HIDDEN = /((?:[ \t]*\n){5,}|[ \t]{60,})|[[\p{Cc}\p{Cf}\p{DI}\p{Z}\u2800]--[ \n\t]]/gv

/**
 * Letters that look like Latin ones. In a name with Latin letters, they show as their code in each part (between dots and
 * hyphens) that mixes them with Latin letters or has no others: such an address, file or program is not the one that it
 * seems to be. Names in the user's own alphabet stay as they are.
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
