import { join } from 'node:path'

/**
 * Settings that whoever publishes the site gives the build in its environment. An address that is not set has no link on the
 * site. The build puts the values in wherever a variable stands with its whole name (`next.config.ts`).
 */

/** Where the site stands, such as `https://zenthari.example`. Previews of shared links need it. */
export const SITE_URL = process.env.SITE_URL || ''

/** The project on its code host, with its releases, issues and licence. */
export const PROJECT_URL = process.env.PROJECT_URL || ''

/** The host of the sources of this site, and where they lie there. */
export const GIT_HOST_URL = process.env.GIT_HOST_URL || 'https://github.com'
export const gitConfig = {
  user: process.env.GIT_USER || '',
  repo: process.env.GIT_REPO || '',
  branch: 'main',
}

/** The sources of the site on their host, or nothing. */
export const repositoryUrl =
  gitConfig.user && gitConfig.repo && `${GIT_HOST_URL}/${gitConfig.user}/${gitConfig.repo}`

/** Where the repositories of the catalogue's skills lie. */
export const GITHUB_URL = 'https://github.com'

/** What the running server writes, outside of the build, which begins anew each time. */
export const DATA_FOLDER = process.env.DATA_FOLDER ?? join(process.cwd(), '.data')

/** The skills that the site offers, as `generate-skills-index` has prepared them. */
export const CATALOGUE_FOLDER = process.env.CATALOGUE_FOLDER || join(process.cwd(), 'public/skills')
