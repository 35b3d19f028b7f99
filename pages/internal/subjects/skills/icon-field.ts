import './skills.css';
import { html, nothing, type TemplateResult } from 'lit';
import { toolButton } from '#common/widgets/controls.ts';
import { skillIcon } from './list-pane.ts';
import type { SkillHost } from './SkillHost.ts';
import { chooseIconFile } from './skill-icon.ts';

/** The icon of a skill: one of the libraries, which comes as its address, or a picture of this machine, which comes as a file. */
export function iconField(
  shown: string,
  { pickIcon }: Pick<SkillHost, 'pickIcon'>,
  take: (address: string, file?: File) => void,
): TemplateResult {
  const upload = async () => {
    const file = await chooseIconFile();
    if (file) take('', file);
  };
  const choose = ({ currentTarget }: Event) => pickIcon(currentTarget as HTMLElement, (address) => take(address));
  return html`<div class="skills-icon" role="group" aria-label="Icon">
    ${skillIcon(shown)}
    ${toolButton('Choose an icon', 'mood-smile', choose)}${toolButton('Upload an icon', 'upload', upload)}
    ${shown ? toolButton('Remove the icon', 'x', () => take('')) : nothing}
  </div>`;
}
