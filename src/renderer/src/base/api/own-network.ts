/** Hosts on the user's own network, known by the address alone: no name is looked up. */
const OWN_NETWORK = [
  /^(localhost|0\.|10\.|100\.(6[4-9]|[7-9]\d|1[01]\d|12[0-7])\.|127\.|169\.254\.|172\.(1[6-9]|2\d|3[01])\.|192\.168\.)/,
  /^\[(::1?\]|f[cde])/,
  /\.(local|lan|internal|home|home\.arpa|fritz\.box)$/,
  // A name without a dot is that of a machine nearby.
  /^[^.:]+$/,
]

/** Whether a model runs nearby, on one machine: it may have to be loaded first, and answers one request after the other. */
export function isOnOwnNetwork(address: string | undefined): boolean {
  const hostname = URL.parse(address ?? '')?.hostname
  return Boolean(hostname) && OWN_NETWORK.some((pattern) => pattern.test(hostname ?? ''))
}
