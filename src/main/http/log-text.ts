/** Keeps keys out of logs and messages: some providers take theirs in the address, some repeat it in a refusal. */
import type { HttpRequest } from '#shared/services/api-proxy.ts'
import { isSecretName } from '#shared/url-secrets.ts'

/** The address without user info, and with the values of its query and whatever looks like a key hidden. */
export function loggableUrl(url: string): string {
  const address = url
    .trim()
    .replace(/^(\w+:\/\/)[^/?#]*@/, '$1')
    .replace(/([?&][^=&#]*=)[^&#]*/g, '$1***')
  return hideSecrets(address, findKeys(address))
}

/**
 * Some services give their users an address with a key in its path, and some users paste a key where the address
 * belongs. Within its words a key goes from small letters to capitals and digits and back; a model's name hardly does.
 */
const findKeys = (address: string) =>
  (address.match(/[\w~-]{16,}/g) ?? []).filter((word) => {
    const changes = word.match(/[a-z](?=[A-Z\d])|[A-Z](?=[a-z\d])|\d(?=[A-Za-z])/g)
    return changes && changes.length > 6
  })

/** Hides the request's own credentials in a text that came from its server. Few requests ever need it. */
export function createRedactor(request: Pick<HttpRequest, 'url' | 'headers'>): (text: string) => string {
  let secrets: string[] | undefined
  return (text) => {
    secrets ??= findSecrets(request)
    return hideSecrets(text, secrets)
  }
}

function findSecrets({ url, headers }: Pick<HttpRequest, 'url' | 'headers'>): string[] {
  const secrets = Object.entries(headers)
    .filter(([name]) => isSecretName(name))
    .map(([, value]) => String(value).replace(/^\w+ /, ''))
  secrets.push(...findKeys(url))
  if (URL.canParse(url)) {
    const address = new URL(url)
    secrets.push(address.password, ...address.searchParams.values())
  }
  // Shorter values are words such as "true", which a text holds anyway.
  return secrets.filter((secret) => secret.length > 7)
}

export function hideSecrets(text: string, secrets: string[]): string {
  const forms = secrets.filter(Boolean).flatMap(formsOf)
  // The longest first: of a secret that begins with another one the rest would stay.
  forms.sort((a, b) => b.length - a.length)
  return forms.reduce((safe, form) => safe.replaceAll(form, '***'), text)
}

/**
 * The forms in which servers repeat a secret: as it is, within JSON, where some write "\/" for a slash, and within an
 * address.
 */
function formsOf(secret: string): string[] {
  const inJson = JSON.stringify(secret).slice(1, -1)
  return [secret, inJson, inJson.replaceAll('/', '\\/'), encodeURIComponent(secret.toWellFormed())]
}
