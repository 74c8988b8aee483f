const SCRIPT = `Object.defineProperty(process, 'platform', { value: 'darwin' })`

/** In the environment of a host, it has the application take this machine for a Mac. */
export const AS_MAC = { NODE_OPTIONS: `--import=data:text/javascript,${encodeURIComponent(SCRIPT)}` }
