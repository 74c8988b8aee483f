/**
 * The address of a picture or a recording, as the platform's messages name it. No other server is asked: the bot's key may go
 * along, and whoever could name one would see the owner's network through the bot.
 */
export function checkOwnAddress(url: string, platformAddress: string, domains: string[]): string {
  const { protocol, hostname, host, origin } = new URL(url)
  const isOwn =
    protocol === 'https:' && domains.some((domain) => hostname === domain || hostname.endsWith(`.${domain}`))
  if (isOwn || origin === new URL(platformAddress).origin) return url
  throw new Error(`${host} is no server of the platform.`)
}
