/** Where the project can be looked at from outside. */
export const REPOSITORY = 'https://code.zenthari.example/zenthari'
export const RELEASES = `${REPOSITORY}/-/releases`
