/** Tells the agent which cells it has to look at. */
export const few = (places) =>
  places.slice(0, 12).join(', ') + (places.length > 12 ? ` and ${places.length - 12} more` : '')

/**
 * Each list holds finished strings that name a place, and a list without entries prints nothing.
 * `few` names at most 12 of them: a list of 15 shows the first 12 and ends in "and 3 more".
 */
export function tellResults({ unknown, errors, figures, otherTexts }) {
  if (figures.length) console.log(`Given as texts, written as numbers: ${few(figures)}`)
  if (otherTexts.length)
    console.log(
      `These stay texts, which no sum counts. Where a number is meant, give one, without a unit: ${few(otherTexts)}`,
    )
  if (errors.length) console.log(`These formulas give an error, mend them: ${few(errors)}`)
  if (unknown.length) {
    console.log(
      `Calculated only once the file is opened in a spreadsheet program, since this script does not know all functions. Leave these as they are: ${few(unknown)}`,
    )
  }
}
