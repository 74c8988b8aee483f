/** The picture formats that model servers and every browser take, by how their bytes begin in base64. */
const FORMATS = {
  'image/png': /^iVBORw0KGgo/,
  'image/jpeg': /^\/9j\//,
  'image/gif': /^R0lGOD/,
  'image/webp': /^UklGR.{6}XRUJQ/,
}

export const isUsualPictureType = (mediaType: string): boolean => Object.hasOwn(FORMATS, mediaType)

/** The format is told by the content, whatever the file is called; undefined for any other format. */
export const findPictureType = (base64: string): string | undefined =>
  Object.entries(FORMATS).find(([, beginning]) => beginning.test(base64))?.[0]
