/**
 * Companies that inspect their traffic sign it with a certificate that only the system knows. Reading the system's takes a
 * tenth of a second, so it waits until one is missing.
 */
import tls from 'node:tls'

let trustsSystem = false

/** Connects once more, with the system's certificates, when Node's own do not prove who the server is. */
export async function withSystemCertificates<Connection>(
  connect: () => Promise<Connection>,
): Promise<Connection> {
  try {
    return await connect()
  } catch (error) {
    if (!isUntrusted(error)) throw error
    trustSystemCertificates()
    return connect()
  }
}

const isUntrusted = (error: unknown) =>
  /^(SELF_SIGNED_CERT_IN_CHAIN|DEPTH_ZERO_SELF_SIGNED_CERT|UNABLE_TO_\w+)$/.test(
    (error as NodeJS.ErrnoException).code ?? '',
  )

function trustSystemCertificates(): void {
  if (trustsSystem) return
  trustsSystem = true
  tls.setDefaultCACertificates([...tls.getCACertificates('default'), ...tls.getCACertificates('system')])
}
