import { avatarURL } from '#common/records/people.ts';
import { getMemberName } from '#editor/components/workshop/base/people.ts';

/** The author of a question. Whoever is no member any more is named by the address. */
export function resolveAuthor(userId: string, known = ''): { readonly name: string; readonly avatarUrl: string } {
  if (!userId) return { name: known, avatarUrl: '' };
  const name = getMemberName(userId, known).trim();
  return { name: name && name !== userId ? name : nameIn(userId), avatarUrl: avatarURL(userId, 28) };
}

/** "design.team-lead@example.com" is a Design Team Lead. */
function nameIn(userId: string): string {
  const at = userId.indexOf('@');
  const words = (at > 0 ? userId.slice(0, at) : userId).replace(/[._-]+/g, ' ');
  return words.replace(/(^|\s)\S/g, (letter) => letter.toUpperCase());
}
