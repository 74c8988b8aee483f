/*
 * Chinese texts for updating the app, from the offer through download and restart to the question
 * on quitting.
 */
import type { enUpdates } from '../en/updates.ts'

/**
 * The keys of reason are error codes. OUTDATED is complete in itself, while the other three add
 * {{error}} in brackets. found writes the v before {{version}} itself, so the number comes without
 * one.
 */
export const zhUpdates: typeof enUpdates = {
  available: '🎉 新版本 {{version}} 可用',
  howToStart: '点击"立即更新"开始更新',
  willRestart: '下载完成后应用会自动重启；若仍有任务在进行，会先询问。',
  fromSources: '当前应用从源代码运行：请重新获取源代码（git pull），然后重启。',
  updateNow: '立即更新',
  later: '稍后提醒',
  downloading: '正在下载更新',
  failed: '更新失败',
  reason: {
    UNREACHABLE: '更新服务器没有返回完整的数据，请检查网络后重试。（{{error}}）',
    UNSAFE: '服务器提供的内容与发布的版本不符，因此未安装任何内容。（{{error}}）',
    OUTDATED: '服务器已不再提供此版本。',
    NOT_STARTED: '无法启动安装程序，一切保持原样。可能被杀毒软件拦截了。（{{error}}）',
  },
  ready: '版本 {{version}} 已就绪',
  stillWorking: '仍有助手、定时任务、命令、终端或传输在进行，或有对话框打开、文件尚未保存。重启会中断它们。',
  whenDone: '完成后重启',
  restartNow: '立即重启',
  restarting: '应用正在重启并更新到新版本',
  exit: {
    title: '让 Zenthari 继续工作？',
    description: '窗口可以留在任务栏，助手、定时任务和机器人会继续工作。退出会结束它们。',
    keepWorking: '继续工作',
    exit: '退出',
  },
  box: {
    check: '检查更新',
    latest: '已是最新版本',
    none: '目前没有更新信息',
    found: '发现新版本 v{{version}}',
    checkFailed: '检查更新失败',
    automatic: '每次启动时检查更新',
    automaticDesc: '向更新服务器查询最新版本，未经你同意不会安装。',
  },
}
