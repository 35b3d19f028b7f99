import { initials } from '#common/widgets/avatar.ts';
import type { ArtifactUser } from '#contract/powerups/artifact/messages.ts';
import { getCurrentUserId, idInApplications, roomMembers } from '../../components/workshop/base/people.ts';

/** The user name of the person whom an application knows by this id. */
export const personMeant = (id: string): string | undefined =>
  [getCurrentUserId() ?? '', ...roomMembers().map(({ userid }) => userid)].find((username) => idInApplications(username) === id);

/** Somebody as an application knows them: neither their address nor a picture that has it in its own. */
export function personFor(username: string, name: string | undefined, online: boolean): ArtifactUser {
  const shown = name && name !== username ? name : (username.split('@')[0] ?? '');
  return { id: idInApplications(username), name: shown, avatar: faceOf(shown), online };
}

function faceOf(name: string): string {
  const letters = initials(name);
  const drawing = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 48 48"><rect width="48" height="48" fill="#51709e"/><text x="24" y="31" font-family="sans-serif" font-size="19" fill="#fff" text-anchor="middle">${letters}</text></svg>`;
  return `data:image/svg+xml,${encodeURIComponent(drawing)}`;
}
