/*
 * Turns a failed search for a browser into a StartError that tells the user, in English and
 * Chinese, what to correct.
 */
import { findBrowser } from '../../../../resources/skills-shared/find-browser.mjs'
import { StartError } from '../../start-error.ts'

export function requireBrowser(): string {
  const program = findBrowser()
  if (program) return program
  // This only chooses the text: an empty CHROMIUM_PATH counts as unset and gets the advice to
  // install.
  const { CHROMIUM_PATH } = process.env
  throw new StartError(
    CHROMIUM_PATH
      ? [
          `There is no browser at ${CHROMIUM_PATH}: correct the variable CHROMIUM_PATH or remove it, and start again.`,
          `${CHROMIUM_PATH} 处没有浏览器。请改正或删除环境变量 CHROMIUM_PATH，然后重新启动。`,
        ]
      : [
          'Zenthari needs a browser to show its window: install Chromium, Chrome or Edge, or name one in CHROMIUM_PATH, and start again.',
          'Zenthari 需要浏览器来显示窗口。请安装 Chromium、Chrome 或 Edge，或在环境变量 CHROMIUM_PATH 中指定一个，然后重新启动。',
        ],
  )
}
