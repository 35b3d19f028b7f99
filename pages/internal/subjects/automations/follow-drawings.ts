import { shell } from '#common/shell.ts';
import type { NoticeChannel } from '../notices/NoticeChannel.ts';

/** What the user's automations have made needs a window to draw it, and has one of this application as soon as that runs. */
export function followDrawings(channel: NoticeChannel): void {
  channel.follow({ automationdrawings: ({ isWaiting }) => isWaiting === true && shell.drawAutomations().catch(reportError) });
  const ask = () => channel.ask('automationdrawings', {});
  channel.onJoin(ask);
  void ask();
}
