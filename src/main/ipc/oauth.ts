/**
 * Receives the browser's redirect at the end of a provider's sign-in: one small server for each sign-in,
 * which closes after its first redirect. Anybody on the machine and every web page can call it, so calls that do
 * not know the sign-in's state change nothing.
 */
import { once } from 'node:events'
import type { Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import type { OAuthEvents } from '#shared/services/oauth.ts'
import type { Host } from '../host.ts'
import { createServer } from '../http/node-http.ts'

type Callback = OAuthEvents['callbackReceived']

interface Receiver {
  server: Server
  address: Promise<{ port: number; redirectUri: string }>
}

export function registerOauthHandlers({ channel }: Host): void {
  const receivers = new Map<string, Receiver>()

  const stop = (requestId: string) => {
    receivers.get(requestId)?.server.close()
    receivers.delete(requestId)
  }

  // A receiver whose page has left would stay open and keep its port, and some providers redirect to one fixed port only.
  channel.onPageLeft(() => {
    for (const requestId of receivers.keys()) stop(requestId)
  })

  channel.serve('OAuthCallbackServer', {
    async start({ requestId, port = 0, path = 'auth/callback', expectedState }) {
      if (!requestId) return { error: 'requestId is required' }
      const receiver =
        receivers.get(requestId) ??
        openReceiver(port, path.startsWith('/') ? path : `/${path}`, (query) => {
          const callback = readCallback(requestId, query)
          if (expectedState && callback.state !== expectedState) return undefined
          channel.emit('OAuthCallbackServer.callbackReceived', callback)
          stop(requestId)
          return callback
        })
      receivers.set(requestId, receiver)
      try {
        return await receiver.address
      } catch (error) {
        stop(requestId)
        throw error
      } finally {
        // `close` does nothing before a server listens, so a receiver that was stopped meanwhile is closed again.
        if (receivers.get(requestId) !== receiver) receiver.server.close()
      }
    },

    stop({ requestId }) {
      if (requestId) stop(requestId)
      return { success: true }
    },
  })
}

function openReceiver(
  port: number,
  path: string,
  receive: (query: URLSearchParams) => Callback | undefined,
): Receiver {
  const server = createServer((request, response) => {
    const url = URL.parse(request.url ?? '', 'http://localhost')
    if (url?.pathname !== path) {
      response.writeHead(404, { 'Content-Type': 'text/plain' }).end('Not Found')
      return
    }
    const callback = receive(url.searchParams)
    response.writeHead(callback ? 200 : 400, {
      'Content-Type': 'text/html; charset=utf-8',
      Connection: 'close',
    })
    const isChinese = /^zh/i.test(request.headers['accept-language'] ?? '')
    response.end(buildCallbackHtml(PAGES[isChinese ? 'zh' : 'en'], describe(callback)))
  })
  server.listen(port, 'localhost')
  const address = once(server, 'listening').then(() => {
    const { port } = server.address() as AddressInfo
    return { port, redirectUri: `http://localhost:${port}${path}` }
  })
  return { server, address }
}

function readCallback(requestId: string, query: URLSearchParams): Callback {
  return {
    requestId,
    code: query.get('code'),
    state: query.get('state'),
    error: query.get('error'),
    errorDescription: query.get('error_description'),
  }
}

type Outcome = 'signedIn' | 'failed' | 'mismatch'

function describe(callback: Callback | undefined): Outcome {
  if (!callback) return 'mismatch'
  return callback.code && !callback.error ? 'signedIn' : 'failed'
}

/** What the browser shows after a sign-in, in the language that it asks for. */
const PAGES = {
  en: {
    language: 'en',
    title: 'OAuth Completed',
    signedIn: 'Login succeeded. You can close this window.',
    failed: 'OAuth callback failed. You can close this window.',
    mismatch: 'State mismatch. You can close this window.',
  },
  zh: {
    language: 'zh-CN',
    title: 'OAuth 登录',
    signedIn: '登录成功，可以关闭此窗口。',
    failed: '登录失败，可以关闭此窗口。',
    mismatch: '此页面不属于当前的登录，可以关闭此窗口。',
  },
}

/** The answer repeats nothing of the request, since any web page may have sent that. */
function buildCallbackHtml(page: (typeof PAGES)['en'], outcome: Outcome): string {
  return `<!doctype html>
<html lang="${page.language}">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>${page.title}</title>
<style>
  :root { color-scheme: light dark }
  body { display: grid; place-items: center; min-height: 100vh; margin: 0; font: 16px/1.5 system-ui, sans-serif }
  main { margin: 16px; padding: 32px; border: 1px solid #8884; border-radius: 12px; text-align: center }
  h1 { margin: 0 0 8px; font-size: 20px }
  p { margin: 0 }
</style>
</head>
<body><main><h1>${page.title}</h1><p>${page[outcome]}</p></main></body>
</html>`
}
