/*
 * Draws the preview pictures of the documentation pages, 1200 by 630 pixels each, while the site
 * is built. The list of addresses comes from `getPageImage`, and `GET` turns such an address back
 * into its page. Fonts and icon begin to load with the module, and each picture waits for the same
 * promises.
 */
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { notFound } from 'next/navigation'
import { ImageResponse } from 'next/og'
import { getPageImage, sectionOf, source } from '#site/lib/source.ts'

export const dynamic = 'force-static'
export const dynamicParams = false
export const generateStaticParams = () =>
  source.getPages().map((page) => ({ slug: getPageImage(page).segments }))

/**
 * This path and that of the icon start from the working directory, so the build has to run in the
 * site's own folder, as `build.ts` makes sure.
 */
const FONTS = join(process.cwd(), 'node_modules/@fontsource/noto-sans-sc/files')
const readFont = async (weight: 400 | 700) => ({
  name: 'Noto',
  weight,
  data: await readFile(`${FONTS}/noto-sans-sc-chinese-simplified-${weight}-normal.woff`),
})
// Fonts and icon are read once for all pictures.
const fonts = Promise.all([readFont(400), readFont(700)])
const icon = readFile(join(process.cwd(), '../resources/icon.png'), 'base64')

/** The picture beside a link to a page. */
export async function GET(_request: Request, { params }: { params: Promise<{ slug: string[] }> }) {
  // The last part of the address belongs to the picture and not to the page: `['guide', 'start',
  // 'image.png']` looks up `['guide', 'start']`. It has to match the segments that `getPageImage`
  // gives.
  const page = source.getPage((await params).slug.slice(0, -1))
  if (!page) notFound()
  const { title, description } = page.data
  // The renderer lays out with flexbox and reads no style sheets of the site. A box with several
  // children therefore needs `display: 'flex'`, and the colours are written out here.
  return new ImageResponse(
    <div
      style={{
        display: 'flex',
        flexDirection: 'column',
        width: '100%',
        height: '100%',
        padding: 80,
        background: '#fbfbf9',
        color: '#21231c',
        fontFamily: 'Noto',
      }}
    >
      <div style={{ display: 'flex', alignItems: 'center', gap: 20, fontSize: 34, fontWeight: 700 }}>
        {/* biome-ignore lint/performance/noImgElement: drawn here, and not in a browser */}
        <img src={`data:image/png;base64,${await icon}`} alt="" width={52} height={52} />
        Zenthari
      </div>
      <div style={{ marginTop: 'auto', color: '#67675f', fontSize: 34 }}>{sectionOf(page)}</div>
      <div style={{ fontSize: 80, fontWeight: 700, lineHeight: 1.25 }}>{title}</div>
      <div style={{ marginTop: 20, color: '#52534c', fontSize: 34, lineHeight: 1.5 }}>{description}</div>
    </div>,
    { width: 1200, height: 630, fonts: await fonts },
  )
}
