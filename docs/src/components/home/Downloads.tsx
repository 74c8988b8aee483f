/*
 * Shows how to get the application, in one of two forms chosen by whether `windowsSetup` holds an
 * address. With one, Windows gets a file to download while macOS and Linux are led to the
 * installation page. Without one, a single command stands for all three systems. The link to all
 * releases depends on `PROJECT_URL` alone, so it can follow either form.
 */
import { ArrowRight, Download } from 'lucide-react'
import Link from 'next/link'
import { windowsSetup } from '#site/lib/release.ts'
import { PROJECT_URL } from '#site/lib/settings.ts'
import { INSTALLATION } from './Start.tsx'

/** Offers a set-up file where the release has one. Everywhere else the application starts from its sources. */
export function Downloads() {
  // Heading, introduction and body each test `windowsSetup`, so a change to one of the forms has
  // to be made in all three places. The id is the target of the "#download" link in `Start`.
  return (
    <section className="band" id="download">
      <h2>{windowsSetup ? '下载' : '安装'} Zenthari</h2>
      <p>
        {windowsSetup
          ? '选择适合你操作系统的版本，开始使用'
          : '在 Windows、macOS 和 Linux 上，从源代码启动只需要一条命令'}
      </p>
      {windowsSetup ? (
        <div className="columns">
          <div>
            <h3>Windows</h3>
            <a className="file" href={windowsSetup}>
              Windows Installer (.exe)
              <Download aria-hidden />
            </a>
          </div>
          <FromSource system="macOS" />
          <FromSource system="Linux" />
        </div>
      ) : (
        <pre className="command">
          <code>npm start</code>
          <Link className="more" href={INSTALLATION}>
            安装说明
            <ArrowRight aria-hidden />
          </Link>
        </pre>
      )}
      {PROJECT_URL && (
        <p className="after">
          或者查看{' '}
          <a href={`${PROJECT_URL}/releases`} target="_blank" rel="noreferrer">
            所有版本
          </a>
        </p>
      )}
    </section>
  )
}

/**
 * A column for a system without a set-up file. It differs from the Windows column in that its link
 * stays on this site.
 */
const FromSource = ({ system }: { system: string }) => (
  <div>
    <h3>{system}</h3>
    <Link className="file" href={INSTALLATION}>
      从源代码启动
      <ArrowRight aria-hidden />
    </Link>
  </div>
)
