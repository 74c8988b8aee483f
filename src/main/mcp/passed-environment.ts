/**
 * What a server's program gets of the user's environment: how to run there, to show a window and to reach the network.
 * Keys that lie beside that are for other programs. A server gets those that its record names.
 */
const PASSED = new RegExp(
  `^(${[
    'PATH|HOME|LOGNAME|SHELL|TERM|USER|LANG|LANGUAGE|LC_.*|TZ|TMPDIR|TEMP|TMP|XDG_.*',
    'DISPLAY|WAYLAND_DISPLAY|XAUTHORITY|DBUS_SESSION_BUS_ADDRESS',
    '(HTTPS?|ALL|NO)_PROXY|SSL_CERT_(FILE|DIR)|NODE_EXTRA_CA_CERTS|NODE_USE_SYSTEM_CA|REQUESTS_CA_BUNDLE|CURL_CA_BUNDLE',
    // Windows
    'APPDATA|LOCALAPPDATA|PROGRAMDATA|PROGRAMFILES.*|PROCESSOR_ARCHITECTURE|HOMEDRIVE|HOMEPATH|USERNAME|USERPROFILE',
    'SYSTEMDRIVE|SYSTEMROOT|WINDIR|COMSPEC|PATHEXT',
  ].join('|')})$`,
  'i',
)

export const passOn = (environment: NodeJS.ProcessEnv): NodeJS.ProcessEnv =>
  Object.fromEntries(Object.entries(environment).filter(([name]) => PASSED.test(name)))
