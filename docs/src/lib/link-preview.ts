import type { Metadata } from 'next'

export const DESCRIPTION =
  '给 AI 一个文件夹和一个任务。它阅读、修改、运行，每一步都看得见，每个任务的第一条命令先问你。'

/** What other sites show beside a link to a page. A page without a picture of its own has that of the documentation. */
export const previewLink = (
  title: string,
  description = DESCRIPTION,
  url = '/og/docs/image.png',
): Metadata['openGraph'] => ({ title, description, images: { url, width: 1200, height: 630 } })
