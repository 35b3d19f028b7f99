import { onShared } from '#common/shell.ts';
import { wantedService } from '#subjects/workspaces/launch-links.ts';

/** Who comes by the link of a team makes no account of this computer first. */
export function leaveForTeam(): void {
  const leave = () => wantedService() && location.replace('signin.html?team');
  onShared('launchLink', leave, new AbortController().signal);
  leave();
}
