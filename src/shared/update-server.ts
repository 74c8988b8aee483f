/**
 * The server that publishes the releases, such as `https://updates.example`. The application looks for updates there, the
 * web site links to it, and `npm run release` uploads to it. While it is empty, nobody looks for updates.
 */
export const UPDATE_SERVER: string = ''

/** Where on that server the releases lie: the set-ups, and `latest.yml`, which describes the newest one. */
export const UPDATE_FOLDER = '/updates/'

export const setupName = (version: string) => `Zenthari-${version}-setup.exe`
