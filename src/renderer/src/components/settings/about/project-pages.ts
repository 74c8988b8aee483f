/** The project's public pages. */
export const REPOSITORY = 'https://code.zenthari.example/zenthari'
export const RELEASES = `${REPOSITORY}/-/releases`
