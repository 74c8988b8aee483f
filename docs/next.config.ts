import { fileURLToPath } from 'node:url'
import { createMDX } from 'fumadocs-mdx/next'
import type { NextConfig } from 'next'

/** The site takes its colours, its version and its catalogue from the application beside it. */
const repository = fileURLToPath(new URL('..', import.meta.url))

const config: NextConfig = {
  output: 'standalone',
  outputFileTracingRoot: repository,
  turbopack: { root: repository },
  poweredByHeader: false,
  rewrites: async () => [{ source: '/docs/:path*.mdx', destination: '/llms.mdx/docs/:path*' }],
}

export default createMDX()(config)
