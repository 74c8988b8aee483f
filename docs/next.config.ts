import { fileURLToPath } from 'node:url'
import { createMDX } from 'fumadocs-mdx/next'
import type { NextConfig } from 'next'

/** The site takes its colours, its version and its catalogue from the application beside it. */
const repository = fileURLToPath(new URL('..', import.meta.url))

/** These variables are built into the site: the server that draws some pages for each visitor may not have them. */
const SETTINGS = ['SITE_URL', 'PROJECT_URL', 'GIT_HOST_URL', 'GIT_USER', 'GIT_REPO']

const config: NextConfig = {
  env: Object.fromEntries(SETTINGS.map((name) => [name, process.env[name] ?? ''])),
  output: 'standalone',
  outputFileTracingRoot: repository,
  turbopack: { root: repository },
  poweredByHeader: false,
  // Pictures are stored ready for the pages, so the server has nothing to convert.
  images: { unoptimized: true },
  headers: async () => [
    // The catalogue holds files from strangers, whose type a browser must not guess.
    { source: '/:path*', headers: [{ key: 'X-Content-Type-Options', value: 'nosniff' }] },
    // Caches have to check with the server before they reuse these pages, since the next build may change them.
    { source: '/:path(|docs.*|llms.*)', headers: [{ key: 'Cache-Control', value: 'public, no-cache' }] },
  ],
  rewrites: async () => [{ source: '/docs/:path*.mdx', destination: '/llms.mdx/docs/:path*' }],
}

export default createMDX()(config)
