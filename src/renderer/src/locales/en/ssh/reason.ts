/** By the code of a failure; the host says the rest itself. */
export const reason = {
  NO_CONNECTION: 'This connection has been deleted.',
  UNREACHABLE: '{{error}}',
  HOST_KEY_CHANGED: 'The server shows another key than before. Nothing was sent to it.',
  KEY_UNREADABLE: '{{error}}',
  KEY_LOCKED: '{{error}}',
  SIGN_IN_MISSING: '{{error}}',
  SIGN_IN_REFUSED: '{{error}}',
  SIGN_IN_OTHER: '{{error}}',
  CONNECTION_LOST: '{{error}}',
}
