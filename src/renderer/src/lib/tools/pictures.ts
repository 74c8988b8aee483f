/** Pictures that models can see, by their endings. SVG is left out: it is a text, and models refuse it as a picture. */
const SHOWN_TYPES: Record<string, string> = {
  png: 'image/png',
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  gif: 'image/gif',
  webp: 'image/webp',
}

export function isPicture(path: string): boolean {
  return /\.(png|jpe?g|gif|webp|bmp|ico|tiff?|hei[cf])$/i.test(path)
}

/** Undefined for the formats that models cannot see. */
export function shownTypeOf(path: string): string | undefined {
  return SHOWN_TYPES[path.slice(path.lastIndexOf('.') + 1).toLowerCase()]
}
