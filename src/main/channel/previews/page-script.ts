import { HIDE_BROWSER_MENU } from '../../browser-menu.ts'

/**
 * Runs in a previewed page before its own scripts, and gives it what the sandbox takes away: message boxes, which the
 * application shows, links to the outside, and a storage that lasts until the page is loaded again. Nothing here guards
 * anything, since the page can change it.
 */
/** The address at which a previewed page asks the user. */
export const QUESTIONS = '/.question'

const SCRIPT = `(() => {
  const ask = (kind, text = '', value = '') => {
    const request = new XMLHttpRequest()
    request.open('POST', '${QUESTIONS}', false)
    request.send(JSON.stringify({ kind, text: String(text), value: String(value) }))
    return request.status === 200 ? JSON.parse(request.responseText) : null
  }
  // In a tab of its own it has those of the browser.
  const isBeside = window !== window.top
  if (isBeside) {
    window.alert = (text) => void ask('alert', text)
    window.confirm = (text) => ask('confirm', text) !== null
    window.prompt = (text, value) => ask('prompt', text, value)
  }

  class MemoryStorage {
    getItem(name) { return Object.hasOwn(this, name) ? this[name] : null }
    setItem(name, value) { this[name] = String(value) }
    removeItem(name) { delete this[name] }
    clear() { for (const name of Object.keys(this)) delete this[name] }
    key(index) { return Object.keys(this)[index] ?? null }
    get length() { return Object.keys(this).length }
  }
  for (const name of ['localStorage', 'sessionStorage'])
    Object.defineProperty(window, name, { value: new MemoryStorage(), configurable: true })
  Object.defineProperty(document, 'cookie', { value: '', writable: true, configurable: true })

  const leave = (address) => {
    if (isBeside) void tell(address)
    else if (confirm(address)) location.assign(address)
  }
  const tell = (address) => fetch('${QUESTIONS}', { method: 'POST', body: JSON.stringify({ kind: 'leave', text: address, value: '' }) })
  const isOutside = (address) => !address.startsWith(location.origin + '/') && /^(https?|mailto):/.test(address)
  const follow = (event) => {
    const link = event.composedPath().find((element) => element.localName === 'a' && element.href)
    if (!link || event.defaultPrevented || event.button === 2) return
    link.removeAttribute('target')
    if (!isOutside(String(link.href))) return
    event.preventDefault()
    leave(String(link.href))
  }
  addEventListener('click', follow)
  addEventListener('auxclick', follow)
  window.open = (address) => {
    if (address) leave(new URL(address, document.baseURI).href)
    return null
  }
  // What keys of the browser would do to the whole application: load it again, which ends every run, save it as a file,
  // and open a help that is not about it.
  addEventListener('keydown', (event) => {
    if (event.defaultPrevented) return
    const key = event.key.toLowerCase()
    const hasCommand = event.ctrlKey || event.metaKey
    const isReload = key === 'f5' || (hasCommand && key === 'r')
    if (isReload || (isBeside && (key === 'f1' || (hasCommand && key === 's')))) event.preventDefault()
    if (isReload) location.reload()
  })
  ${HIDE_BROWSER_MENU}
  document.currentScript.remove()
})()`

/** Puts the script behind the first lines, which decide how the browser draws the page. */
export const withPageScript = (html: string) =>
  html.replace(/^(?:\s|<!--[\s\S]*?-->|<!doctype[^>]*>)*/i, (start) => `${start}<script>${SCRIPT}</script>`)
