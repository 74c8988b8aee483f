/*
 * Sends an empty and a complete notice through a started application and compares the toasts that
 * arrive: gaps get defaults, while given values stay, even a `duration` of 0 that a falsy check
 * would replace.
 */
import { expect, test } from 'vitest'
import { startApplication } from '#tests/support/application.ts'

test('a notice reaches the page with what it lacks filled in', async () => {
  const app = await startApplication()
  const toasts: unknown[] = []
  app.on('NotifyService.toast', (toast) => toasts.push(toast))
  await app.invoke('NotifyService.showNotification', {})
  const whole = { title: 'T', body: 'B', type: 'error', duration: 0, persistent: true }
  expect(await app.invoke('NotifyService.showNotification', whole)).toEqual({ success: true })
  expect(toasts).toEqual([
    { title: 'Zenthari', body: '', type: 'info', duration: 4000, persistent: false },
    whole,
  ])
  await app.close()
})
