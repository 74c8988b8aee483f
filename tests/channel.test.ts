import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Application, startApplication } from './support/application.ts'

let app: Application
beforeAll(async () => {
  app = await startApplication()
})
afterAll(() => app.close())

test('a request reaches the host and is answered', async () => {
  expect(await app.invoke('AppInfo.getHomeDir')).toBe(app.home)
})
