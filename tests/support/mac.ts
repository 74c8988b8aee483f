const SCRIPT = `Object.defineProperty(process, 'platform', { value: 'darwin' })`

/** Environment variables that make a host take this machine for a Mac. */
export const AS_MAC = { NODE_OPTIONS: `--import=data:text/javascript,${encodeURIComponent(SCRIPT)}` }
