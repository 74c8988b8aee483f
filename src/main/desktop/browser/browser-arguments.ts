import type { BrowserProfile } from './browser-profile.ts'

/** An address on which nothing ever listens, for services of the browser's maker that cannot be switched off. */
const NOWHERE = 'http://127.0.0.1:9/'

const UNUSED_FEATURES = [
  'AutofillServerCommunication',
  'CertificateTransparencyComponentUpdater',
  'MediaRouter',
  'NetworkTimeServiceQuerying',
  'OptimizationHints',
  // Compiles the page anew at every start, though the code of the last start lies beside it.
  'BackgroundResourceFetch',
  // Starts a process for the next site's page beside the one of this page, and mostly none follows.
  'SpareRendererForSitePerProcess',
  // After each key, lets what arrives wait for the next frame: a letter typed into a terminal shows only with its answer.
  'DeferRendererTasksAfterInput',
]

const USED_FEATURES = [
  // A page in a frame takes the focus only by the user's click, where the frame says so.
  'BlockingFocusWithoutUserActivation',
  // Runs the network within the browser's own process: the page's first request would wait for another one to start. Only on
  // Linux, where that process has all rights anyway; elsewhere it runs in a sandbox.
  ...(process.platform === 'linux' ? ['NetworkServiceInProcess2'] : []),
]

const ALWAYS = [
  // The agents run in the page: it must work on at full speed while the window is hidden.
  '--disable-background-timer-throttling',
  '--disable-backgrounding-occluded-windows',
  '--disable-renderer-backgrounding',
  // A page that hangs is noticed and opened again by the host.
  '--disable-hang-monitor',
  // On Windows, a browser that drops the rights of an administrator, and sometimes Edge, begins once more in a process that
  // the host cannot speak to.
  '--do-not-de-elevate',
  '--edge-skip-compat-layer-relaunch',
  // No questions of the browser's own.
  '--no-first-run',
  '--no-default-browser-check',
  '--hide-crash-restore-bubble',
  '--disable-search-engine-choice-screen',
  '--password-store=basic',
  '--use-mock-keychain',
  // No traffic of the browser's own.
  '--disable-background-networking',
  '--disable-breakpad',
  '--disable-client-side-phishing-detection',
  '--disable-component-extensions-with-background-pages',
  '--disable-component-update',
  '--disable-default-apps',
  '--disable-domain-reliability',
  '--disable-extensions',
  '--disable-sync',
  '--no-pings',
  // No traffic of the page's to the outside: all that it shows comes from this machine, which needs no proxy.
  // `--webrtc-ip-handling-policy` holds for calls from browser to browser, which no policy of a page can forbid to a script
  // in a preview; the names that they ask for are kept in by `browser-preferences.ts`.
  `--proxy-server=${NOWHERE}`,
  '--webrtc-ip-handling-policy=disable_non_proxied_udp',
  `--component-updater=url-source=${NOWHERE}`,
  `--disable-features=${UNUSED_FEATURES.join(',')}`,
  `--enable-features=${USED_FEATURES.join(',')}`,
]

/** Under Wayland a minimized window cannot bring itself back; through the X server that mostly runs there it can. */
const screenSystem = () => (process.env.DISPLAY ? 'x11' : 'wayland')

export function browserArguments(address: string, profile: BrowserProfile, size: [number, number]): string[] {
  return [
    ...ALWAYS,
    `--app=${address}`,
    `--user-data-dir=${profile.sessionData}`,
    `--disk-cache-dir=${profile.cache}`,
    `--window-size=${size}`,
    ...(process.platform === 'linux' ? ['--class=Zenthari', `--ozone-platform=${screenSystem()}`] : []),
    // The browser's sandbox does not work for root; "test-type" keeps the bar away that says so in the window.
    ...(process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : []),
  ]
}
