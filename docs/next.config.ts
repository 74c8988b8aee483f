import { fileURLToPath } from 'node:url'
import { createMDX } from 'fumadocs-mdx/next'
import type { NextConfig } from 'next'

/** The site takes its colours, its version and its catalogue from the application beside it. */
const repository = fileURLToPath(new URL('..', import.meta.url))

/** Some pages are drawn for each visitor, by a server that may know nothing of how the site was built. */
const SETTINGS = ['SITE_URL', 'PROJECT_URL', 'GIT_HOST_URL', 'GIT_USER', 'GIT_REPO']

const config: NextConfig = {
  env: Object.fromEntries(SETTINGS.map((name) => [name, process.env[name] ?? ''])),
  output: 'standalone',
  outputFileTracingRoot: repository,
  turbopack: { root: repository },
  poweredByHeader: false,
  // The pictures are made in advance.
  images: { unoptimized: true },
  headers: async () => [
    // The catalogue has files of strangers.
    { source: '/:path*', headers: [{ key: 'X-Content-Type-Options', value: 'nosniff' }] },
    // A cache in front of the server asks it again: the next build may say something else.
    { source: '/:path(|docs.*|llms.*)', headers: [{ key: 'Cache-Control', value: 'public, no-cache' }] },
  ],
  rewrites: async () => [{ source: '/docs/:path*.mdx', destination: '/llms.mdx/docs/:path*' }],
}

export default createMDX()(config)
