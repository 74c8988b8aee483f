import './home.css'
import Image from 'next/image'
import { SiteBar } from '#site/components/bar/SiteBar.tsx'
import { SITE_MENU, SiteMenu } from '#site/components/bar/SiteMenu.tsx'
import { Closing } from '#site/components/home/Closing.tsx'
import { Downloads } from '#site/components/home/Downloads.tsx'
import { Features } from '#site/components/home/Features.tsx'
import { Guides } from '#site/components/home/Guides.tsx'
import { Start } from '#site/components/home/Start.tsx'
import { Technology } from '#site/components/home/Technology.tsx'
import window from '../../public/images/front-page.webp'
import darkWindow from '../../public/images/front-page-dark.webp'

const PLATFORMS = ['飞书', '钉钉', 'Telegram', 'Discord', 'WhatsApp', '企业微信']

export default function FrontPage() {
  const alt = '一次会话：助手找出发票日期出错的原因，修改文件并运行测试'
  return (
    <>
      {/* Found only once the page is laid out, it would come late; the other one is not to come at all. */}
      <link rel="preload" as="image" href={window.src} media="(prefers-color-scheme: light)" />
      <link rel="preload" as="image" href={darkWindow.src} media="(prefers-color-scheme: dark)" />
      <SiteBar menuId={SITE_MENU} />
      <SiteMenu />
      <main className="site">
        <section className="hero">
          <h1>Zenthari</h1>
          <p>
            给 AI 一个文件夹和一个任务。
            <br />
            它阅读、修改、运行，每一步都看得见，每个任务的第一条命令先问你。
          </p>
          <Start />
          <div className="hero-window">
            <Image src={window} alt={alt} className="light-only" unoptimized />
            <Image src={darkWindow} alt={alt} className="dark-only" unoptimized />
          </div>
          <div className="platforms">
            <b>自动接入 6 大消息平台</b>
            {PLATFORMS.map((name) => (
              <span key={name}>{name}</span>
            ))}
          </div>
        </section>
        <Downloads />
        <Features />
        <Technology />
        <Guides />
        <Closing />
      </main>
    </>
  )
}
