/**
 * A conversation that cannot be read in full is neither exported nor deleted; these texts say so.
 */
export const sessionFiles = {
  notWritten: '"{{title}}" could not be read in full, so nothing was exported',
  notDeleted: '"{{title}}" could not be read in full and could not be brought back, so it was not deleted',
}
