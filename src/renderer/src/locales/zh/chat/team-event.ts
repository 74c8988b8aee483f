import type * as en from '../../en/chat/team-event.ts'

export const teamEvent: typeof en.teamEvent = {
  teamCreated: '团队已创建',
  taskCreated: '任务已创建',
  taskUpdated: '任务已更新',
  messageSent: '消息已发送',
  teamDeleted: '团队已删除',
  teammateSpawned: '队友已生成',
  failed: '失败',
  all: '所有人',
  tasksDone: '{{completed}}/{{total}} 个任务已完成',
  teammate: '队友',
}
