/** Some services take their key in the address: as user info, or in a query parameter whose name tells. */
const SECRET_PARAMETER = /([?&][^=&#]*(?:key|token|secret|auth|pass|pwd|cred|sig)[^=&#]*=)[^&#]*/gi
/** Of a header, a variable or an argument. */
export const isSecretName = (name: string): boolean =>
  /auth|key|token|secret|cookie|pass|pwd|cred/i.test(name)

const USER_INFO = /^(\s*[\w+.-]+:\/\/)[^/?#]*@/

/** The address with `mark` in the place of each secret. Without one, it still tells where they belong. */
export const hideUrlSecrets = (url: string, mark = ''): string =>
  url.replace(USER_INFO, `$1${mark}@`).replace(SECRET_PARAMETER, `$1${mark}`)

/** Also when they are hidden. */
export const takesUrlSecrets = (url: string): boolean => hideUrlSecrets(url, '*') !== hideUrlSecrets(url)

/**
 * The address as it was kept elsewhere, with its secrets. Who has changed it meanwhile may have given it to another server,
 * which must not get them: then their places stay empty.
 */
export function fillUrlSecrets(url: string, kept: string): string {
  const hidden = hideUrlSecrets(url)
  return hideUrlSecrets(kept) === hidden ? kept : hidden
}

/** What is to be kept elsewhere: nothing where they are hidden already. */
export const urlToKeep = (url: string): string => (hideUrlSecrets(url) === url ? '' : url)
