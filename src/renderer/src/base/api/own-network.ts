const OWN_NETWORK =
  /^(localhost|127\.|10\.|192\.168\.|172\.(1[6-9]|2\d|3[01])\.|\[(::1|f[cde]))|\.(local|lan|internal)$/

/** Where a model has one machine to itself: it may have to be loaded first, and answers one request after the other. */
export const isOnOwnNetwork = (address: string | undefined): boolean =>
  OWN_NETWORK.test(URL.parse(address ?? '')?.hostname ?? '')
