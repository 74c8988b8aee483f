/** The browser of the application, on a profile of its own and with nothing in its page but a field, until its input ends. */
import { join } from 'node:path'
import { startBrowser } from '../src/main/desktop/browser/browser.ts'
import { browserArguments } from '../src/main/desktop/browser/browser-arguments.ts'
import { COMPOSER_FIELD } from '../src/renderer/src/components/chat/composer/composer-field.ts'

const [program = '', sessionData = ''] = process.argv.slice(2)
const page = `data:text/html,<textarea name="${COMPOSER_FIELD}" autofocus></textarea>`
const settings = { sessionData, cache: join(sessionData, 'Cache') }
const browser = startBrowser(program, browserArguments(page, settings, [1280, 800]))
process.stdin.resume().once('end', () => browser.close())
