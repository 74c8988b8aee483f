/**
 * Words as they are copied by hand: with plain quotes, hyphens and blanks where the document has those of a typesetter. Each
 * sign stays one sign, so that places are the same.
 */
export const asTyped = (text) =>
  text
    .replace(/[\u00a0\u2007\u202f]/g, ' ')
    .replace(/[‘’‚]/g, "'")
    .replace(/[“”„]/g, '"')
    .replace(/[\u00ad‐‑–]/g, '-')
