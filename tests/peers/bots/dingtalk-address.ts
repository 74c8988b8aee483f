/** Loaded before the platform's own client, whose address is fixed: leads it to the test's server. */
import { registerHooks } from 'node:module'

registerHooks({
  load(url, context, nextLoad) {
    const loaded = nextLoad(url, context)
    if (!url.endsWith('dingtalk-stream/dist/constants.mjs')) return loaded
    const source = String(loaded.source).replaceAll(
      'https://api.dingtalk.com',
      process.env.DINGTALK_API_URL ?? '',
    )
    return { ...loaded, source }
  },
})
