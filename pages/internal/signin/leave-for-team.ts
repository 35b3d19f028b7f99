import { onShared } from '#common/shell.ts';
import { wantedService } from '#subjects/workspaces/launch-links.ts';

/** Leaves for the sign-in to a team. A user who comes by a team's link makes no account of this computer first. */
export function leaveForTeam(): void {
  const leave = () => wantedService() && location.replace('signin.html?team');
  onShared('launchLink', leave, new AbortController().signal);
  leave();
}
