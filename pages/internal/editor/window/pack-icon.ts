import { html } from 'lit';
import { type IconName, icon } from '#common/icons.ts';
import { nameWords } from '#common/widgets/avatar.ts';
import { pictureIfAny } from '#common/widgets/picture-if-any.ts';
import type { PackRecord } from '#contract/records/SavedComponentRecord.ts';

const builtIn: Record<string, IconName> = { featured: 'category', qzofflinesketchcomps: 'scribble', qzofflineform: 'forms' };

/** The icon that was uploaded for a pack, or else its initials. */
export function packIcon({ id, name, icon: address, custompack }: Pick<PackRecord, 'id' | 'name'> & Partial<PackRecord>): unknown {
  if (!custompack) return icon(builtIn[id] ?? 'components');
  const initials = nameWords(name)
    .slice(0, 2)
    .map(([first]) => first);
  return html`<span class="pack-icon" aria-hidden="true">${initials}${pictureIfAny(address)}</span>`;
}
