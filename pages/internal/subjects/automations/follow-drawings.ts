import { shell } from '#common/shell.ts';
import type { NoticeChannel } from '../notices/NoticeChannel.ts';

/** Has a window of this application draw what the user's automations have made, as soon as it runs. */
export function followDrawings(channel: NoticeChannel): void {
  channel.follow({ automationdrawings: ({ isWaiting }) => isWaiting === true && shell.drawAutomations().catch(reportError) });
  const ask = () => channel.ask('automationdrawings', {});
  channel.onJoin(ask);
  void ask();
}
