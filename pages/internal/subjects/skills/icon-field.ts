import './skills.css';
import { html, nothing, type TemplateResult } from 'lit';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { pickFiles } from '#common/utils/pick-files.ts';
import { toolButton } from '#common/widgets/controls.ts';
import { skillIcon } from './list-pane.ts';
import type { SkillHost } from './SkillHost.ts';
import { iconTypes, refuseIcon } from './skill-icon.ts';

/** The icon of a skill: one of the libraries, which comes as its address, or a picture of this machine, which comes as a file. */
export function iconField(
  shown: string,
  { pickIcon }: Pick<SkillHost, 'pickIcon'>,
  take: (address: string, file?: File) => void,
): TemplateResult {
  const upload = async () => {
    const [file] = await pickFiles({ accept: iconTypes.join() });
    const refusal = file && (await refuseIcon(file));
    if (refusal) display_ActionIndicator(refusal);
    else if (file) take('', file);
  };
  const choose = ({ currentTarget }: Event) => pickIcon(currentTarget as HTMLElement, (address) => take(address));
  return html`<div class="skills-icon" role="group" aria-label="Icon">
    ${skillIcon(shown)}
    ${toolButton('Choose an icon', 'mood-smile', choose)}${toolButton('Upload an icon', 'upload', upload)}
    ${shown ? toolButton('Remove the icon', 'x', () => take('')) : nothing}
  </div>`;
}
