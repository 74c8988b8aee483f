/** The end of a path, by which one knows a file: its folder and its name. */
export function shortPath(path: string): string {
  return path.split(/[\\/]/).slice(-2).join('/')
}
