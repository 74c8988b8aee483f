/*
 * Checks which file an address in a text leads to: relative ones join the text's folder, absolute
 * ones stay, and servers and other schemes give nothing.
 */
import { expect, test } from 'vitest'
import { findLinkedPath } from './linked-path.ts'

// A text path that ends in a slash is itself the folder. The script address has a dot, so its
// ":42" is cut off like a line number, but the scheme before it still rules it out.
test.each([
  ['./img/a.png', '/docs/guide.md', '/docs/./img/a.png'],
  ['../a%20b%20%23.png?raw=true', '/docs/guide.md', '/docs/../a b #.png'],
  ['100%.png', '/guide.md', '/100%.png'],
  ['图.png', 'C:\\docs\\guide.md', 'C:\\docs\\图.png'],
  ['/pictures/a.png', '/docs/guide.md', '/pictures/a.png'],
  ['file:///C:/a%20b.png', '/docs/guide.md', 'C:/a b.png'],
  ['file://server/share/a.png', '/docs/guide.md', undefined],
  ['file:////server/share/a.png', '/docs/guide.md', undefined],
  ['//server/share/a.png', 'C:\\guide.md', undefined],
  ['%5C%5Cserver/a.png', 'C:\\guide.md', undefined],
  ['ftp://server/a.png', '/docs/guide.md', undefined],
  ['src/app.ts:42:7', '/work/', '/work/src/app.ts'],
  ['C:\\work\\app.ts:42-50', '/work/', 'C:\\work\\app.ts'],
  ['app.ts:42', '/work/', '/work/app.ts'],
  ['localhost:3000', '/work/', undefined],
  ['tel:5550100', '/work/', undefined],
  ['javascript:alert(1.5):42', '/work/', undefined],
])('%s in %s is %s', (address, textPath, path) => expect(findLinkedPath(address, textPath)).toBe(path))
