import { html, type TemplateResult } from 'lit';
import { icon } from '#common/icons.ts';
import { copyToClipBoard4 } from '#common/utils/clipboard.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { openDialog } from '#common/widgets/dialog.ts';

/** The guide that tells in which folder an agent skill belongs. */
export function guide(name: string, savedAs: string): TemplateResult {
  return html`<div class="skills-guide" id="qzSkillsAgentGuideSheet">
    <h3 class="qz-heading">${icon('circle-check')} Your skill is saved as ${savedAs}</h3>
    <p>Put its folder where your coding agent looks for skills. For all your projects:</p>
    ${codeLine(`~/.claude/skills/${name}/SKILL.md`)}
    <p>Or for one project, in its folder:</p>
    ${codeLine(`.claude/skills/${name}/SKILL.md`)}
    <p class="qz-quiet">The agent then uses it by itself where it fits, or when you type /${name}.</p>
  </div>`;
}

/** Shows the guide for agent skills in a dialog, after an export from elsewhere than the library. */
export const _showAgentSkillGuideDialog = (name: string, savedAs: string): Promise<void> =>
  openDialog({
    title: 'Agent skill',
    width: 520,
    body: () => guide(name, savedAs),
    footer: (dialog) => html`<button class="qz-btn is-main is-large" @click=${() => dialog.close()}>Done</button>`,
  });

function codeLine(text: string): TemplateResult {
  const copy = async ({ currentTarget }: Event) => {
    const button = currentTarget as HTMLElement;
    try {
      await copyToClipBoard4(text);
      button.classList.add('copied');
      setTimeout(() => button.classList.remove('copied'), 2000);
    } catch {
      display_ActionIndicator('The text could not be copied');
    }
  };
  return html`<div class="qz-line skills-code">
    <code class="qz-grow">${text}</code><button class="qz-tool" aria-label="Copy" @click=${copy}>${icon('copy')}${icon('check')}</button>
  </div>`;
}
