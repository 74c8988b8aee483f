/*
 * Puts the front page together: the opening with its picture of the window, then the sections from
 * the downloads to the closing words. It reads nothing from the request itself. The pictures are
 * imported and not named by address, so a missing one stops the build, and their sizes are known
 * before they load.
 */
import './home.css'
import { SiteBar } from '#site/components/bar/SiteBar.tsx'
import { SITE_MENU, SiteMenu } from '#site/components/bar/SiteMenu.tsx'
import { Closing } from '#site/components/home/Closing.tsx'
import { Downloads } from '#site/components/home/Downloads.tsx'
import { Features } from '#site/components/home/Features.tsx'
import { Guides } from '#site/components/home/Guides.tsx'
import { Start } from '#site/components/home/Start.tsx'
import { Technology } from '#site/components/home/Technology.tsx'
import { WindowPicture } from '#site/components/home/WindowPicture.tsx'
import large from '../../public/images/front-page.webp'
import largeDark from '../../public/images/front-page-dark.webp'
import smallDark from '../../public/images/front-page-dark-small.webp'
import small from '../../public/images/front-page-small.webp'

/**
 * The heading above these names has its number, 6, written into the text, so it must change along
 * with this list. The names also serve as React keys and must differ from each other.
 */
const PLATFORMS = ['飞书', '钉钉', 'Telegram', 'Discord', 'WhatsApp', '企业微信']

export default function FrontPage() {
  // One text describes both pictures, the light and the dark one, so it must stay true of each.
  const alt = '一次会话：助手找出发票日期出错的原因，修改文件并运行测试'
  return (
    <>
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
            <WindowPicture alt={alt} theme="light" large={large} small={small} />
            <WindowPicture alt={alt} theme="dark" large={largeDark} small={smallDark} />
          </div>
          <div className="platforms">
            <b>接入 6 大消息平台</b>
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
