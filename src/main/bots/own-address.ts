/**
 * Fails unless a picture or a recording lies on a server of its platform. The bot's key may go along with the request, and
 * whoever could name another server would see the owner's network through the bot.
 */
export function checkOwnAddress(url: string, platformAddress: string, domains: string[]): string {
  const { protocol, hostname, host, origin } = new URL(url)
  const isOwn =
    protocol === 'https:' && domains.some((domain) => hostname === domain || hostname.endsWith(`.${domain}`))
  if (isOwn || origin === new URL(platformAddress).origin) return url
  throw new Error(`${host} is no server of the platform.`)
}
