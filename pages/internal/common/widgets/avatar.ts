import { html, nothing, type TemplateResult } from 'lit';
import { pictureIfAny } from './picture-if-any.ts';

export interface Person {
  name: string;
  /** What tells people apart, such as the e-mail address: it gives the colour. */
  id: string;
  picture?: string;
}

/** The picture of a person, over initials in the person's colour for as long as there is none. */
export function avatar({ name, id, picture }: Person, size: 'normal' | 'large' = 'normal'): TemplateResult {
  return html`<span class="qz-avatar ${size === 'large' ? 'is-large' : ''}" role="img" aria-label=${name} data-tooltip style="--peer: ${peerColor(id)}"
    >${initials(name)}${pictureIfAny(picture, { isEager: true })}</span
  >`;
}

/** The avatars of the first few people, and how many more there are. */
export function avatars(people: Person[], most = 4): TemplateResult {
  const more = people.length - most;
  const others = people
    .slice(most)
    .map((person) => person.name)
    .join(', ');
  const rest = html`<span class="qz-avatar is-more" role="img" aria-label=${others} data-tooltip>+${more}</span>`;
  return html`<span class="qz-avatars">${people.slice(0, most).map((person) => avatar(person))}${more > 0 ? rest : nothing}</span>`;
}

/** The same colour for a person in every window: avatar, cursor and selection. */
export function peerColor(id: string): string {
  let hash = 0;
  for (const character of id.toLowerCase()) hash = Math.imul(hash ^ (character.codePointAt(0) ?? 0), 0x01000193);
  return `var(--qz-peer-${((hash >>> 16) % 8) + 1})`;
}

/** The words of a name without their signs: "Guest (Ada)" has the initials G and A. */
export const nameWords = (name: string): string[] => name.split(/\s+/).flatMap((word) => word.replaceAll(/[^\p{L}\p{M}\p{N}]/gu, '') || []);

export function initials(name: string): string {
  const words = nameWords(name);
  const letters = words.length > 1 ? [words[0], words.at(-1)].map((word) => [...(word ?? '')][0]) : [...(words[0] ?? '')].slice(0, 2);
  return letters.join('').toUpperCase();
}
