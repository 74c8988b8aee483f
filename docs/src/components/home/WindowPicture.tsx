import type { StaticImageData } from 'next/image'

interface WindowPictureProps {
  alt: string
  theme: 'light' | 'dark'
  large: StaticImageData
  small: StaticImageData
}

const SIZES = '(width < 860px) 620px, 1120px'

/** Each display loads the picture that is fine enough for it. That of the other theme is not loaded at all. */
export function WindowPicture({ alt, theme, large, small }: WindowPictureProps) {
  const choices = `${small.src} ${small.width}w, ${large.src} ${large.width}w`
  return (
    <>
      {/* The picture is loaded ahead: found only once the page is laid out, it would come late. */}
      <link
        rel="preload"
        as="image"
        imageSrcSet={choices}
        imageSizes={SIZES}
        media={`(prefers-color-scheme: ${theme})`}
      />
      {/* biome-ignore lint/performance/noImgElement: it has its sizes already, and no server that makes others */}
      <img
        alt={alt}
        className={`${theme}-only`}
        src={large.src}
        srcSet={choices}
        sizes={SIZES}
        width={large.width}
        height={large.height}
        loading="lazy"
        decoding="async"
      />
    </>
  )
}
