/**
 * Labels a teammate's card in English; `fillText` turns `calls` into "1 call" or "3 calls".
 */
export const teammateCard = {
  status: {
    working: 'working',
    idle: 'idle',
    waiting: 'waiting',
    stopped: 'stopped',
  },
  iter: 'iter {{count}}',
  calls: '{{count}} call(s)',
  tools: 'Tools',
  working: 'Working...',
  message: 'Message',
  stop: 'Stop',
}
