/** Tells the agent which cells it has to look at. */
const few = (places) =>
  places.slice(0, 12).join(', ') + (places.length > 12 ? ` and ${places.length - 12} more` : '')

export function tellResults({ unknown, errors }) {
  if (errors.length) console.log(`These formulas give an error, mend them: ${few(errors)}`)
  if (unknown.length) {
    console.log(
      `Not calculated here, only once the file is opened in a spreadsheet program. Check the spelling of their functions: ${few(unknown)}`,
    )
  }
}
