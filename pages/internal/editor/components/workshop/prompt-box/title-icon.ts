/*
 * Builds the icon field for a skill or box title and puts a menu of two sources behind it: the
 * editor's icon library and the picker of the skill host. Either way the address picked goes back
 * through the callback of the field.
 */
import type { TemplateResult } from 'lit';
import { openMenu } from '#common/widgets/menu.ts';
import { isPlainIcon } from '#contract/artwork.ts';
import { iconField } from '#subjects/skills/icon-field.ts';
import type { SkillHost } from '#subjects/skills/SkillHost.ts';
import { svgAddress } from '../../base/svg-file.ts';
import type { QZ_AIPromptBox_ID } from './QZ_AIPromptBox_ID.ts';

/** Offers the icons of the library too, beside what skills take. */
export function titleIconField(
  { editor }: QZ_AIPromptBox_ID,
  shown: string,
  host: SkillHost,
  take: (address: string, file?: File) => void,
): TemplateResult {
  const pickIcon = (anchor: HTMLElement, chosen: (address: string) => void) => {
    // The artwork controller is asked for when the entry is run, not when the menu opens. The
    // present icon is passed along just if it is a plain one; without an editor nothing opens.
    const openIcons = async () =>
      (await editor?.use('artworkController'))?.pick(anchor, 'icons', (path) => chosen(svgAddress(path)), isPlainIcon(shown) ? shown : '');
    openMenu(anchor, [
      { label: 'Icons', icon: 'icons', run: () => void openIcons() },
      { label: 'Emoji and things', icon: 'mood-smile', run: () => host.pickIcon(anchor, chosen) },
    ]);
  };
  return iconField(shown, { pickIcon }, take);
}
