/**
 * Writes a page that leads to the application, for the user's ordinary browser. It is needed where the administrator of the
 * machine lets no program speak to a browser. Others can read command lines, so these hold only the path of the page and not
 * the address in it.
 */
import { rmSync } from 'node:fs'
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { makeTemporaryFolder } from '../temporary-folder.ts'

export async function writeAddressPage(address: string): Promise<string> {
  const folder = await makeTemporaryFolder('zenthari-address')
  process.once('exit', () => rmSync(folder, { recursive: true, force: true }))
  const path = join(folder, 'Zenthari.html')
  await writeFile(path, describe(address), { mode: 0o600 })
  return path
}

/** The page's text, in both languages since the user's is not known yet. */
const describe = (address: string) => `<!doctype html><meta charset="utf-8">
<meta name="color-scheme" content="light dark"><title>Zenthari</title>
<body style="font: 15px/1.6 system-ui; max-width: 560px; margin: 64px auto; padding: 0 32px">
<h1 style="font-size: 20px"><a href="${address}">打开 Zenthari · Open Zenthari</a></h1>
<p>这台电脑的管理员不允许程序控制浏览器，因此 Zenthari 没有自己的窗口。它正在运行，请在这个浏览器中使用。</p>
<p>The administrator of this computer lets no program control a browser, so Zenthari has no window of its own. It is running:
use it in this browser.</p></body>
`
