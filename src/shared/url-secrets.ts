/** Some services take their key in the address: as user info, or in a query parameter whose name tells. */
const SECRET_PARAMETER = /([?&][^=&#]*(?:key|token|secret|auth|pass|pwd|cred|sig)[^=&#]*=)[^&#]*/gi
/** Whether the name of a header, a variable or an argument tells that its value is a secret. */
export const isSecretName = (name: string): boolean =>
  /auth|key|token|secret|cookie|pass|pwd|cred/i.test(name)

const USER_INFO = /^(\s*[\w+.-]+:\/\/)[^/?#]*@/

/** The address with `mark` in the place of each secret. With an empty mark, it still tells where the secrets belong. */
export const hideUrlSecrets = (url: string, mark = ''): string =>
  url.replace(USER_INFO, `$1${mark}@`).replace(SECRET_PARAMETER, `$1${mark}`)

/** Whether the address has places for secrets, also when they are hidden already. */
export const takesUrlSecrets = (url: string): boolean => hideUrlSecrets(url, '*') !== hideUrlSecrets(url)

/**
 * Puts the secrets of `kept`, the address as it was stored apart, back into `url`. If the user has changed the address
 * meanwhile, it may lead to another server, which must not get them: then their places stay empty.
 */
export function fillUrlSecrets(url: string, kept: string): string {
  const hidden = hideUrlSecrets(url)
  return hideUrlSecrets(kept) === hidden ? kept : hidden
}

/** The address to store apart from the file, with its secrets; empty when they are hidden already. */
export const urlToKeep = (url: string): string => (hideUrlSecrets(url) === url ? '' : url)
