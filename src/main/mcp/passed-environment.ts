/**
 * What a server's program gets of the user's environment when its record names no variable: where things are, how to show a
 * window and how to reach the network. Keys that lie beside that are for other programs.
 */
import { hideUrlSecrets } from '#shared/url-secrets.ts'

const PASSED = new RegExp(
  `^(${[
    // Places, such as PATH itself, HOME or JAVA_HOME.
    '\\w*(PATH|HOME|ROOT|DIR)|TMP|TEMP|SHELL|TERM|USER|LOGNAME|LANG|LANGUAGE|LC_\\w+|TZ|XDG_\\w+',
    'DISPLAY|WAYLAND_DISPLAY|XAUTHORITY|DBUS_SESSION_BUS_ADDRESS',
    '\\w+_PROXY|SSL_CERT_FILE|NODE_EXTRA_CA_CERTS|NODE_USE_SYSTEM_CA|\\w+_CA_BUNDLE',
    // Windows
    'APPDATA|LOCALAPPDATA|PROGRAMDATA|PROGRAMFILES.*|PROCESSOR_ARCHITECTURE|HOMEDRIVE|USERNAME|USERPROFILE',
    'SYSTEMDRIVE|COMSPEC|PATHEXT',
  ].join('|')})$`,
  'i',
)
/** From where launchers such as npx and uvx get a server's packages. Some addresses have a key in them. */
const REGISTRY = /_(REGISTRY|INDEX|INDEX_URL)$/i

export const passOn = (environment: NodeJS.ProcessEnv): NodeJS.ProcessEnv =>
  Object.fromEntries(
    Object.entries(environment).filter(([name, value = '']) =>
      REGISTRY.test(name) ? hideUrlSecrets(value) === value : PASSED.test(name),
    ),
  )
