import { html } from 'lit';
import { icon } from '#common/icons.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { toolButton } from '#common/widgets/controls.ts';
import type { Skill } from '#subjects/skills/skill.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';

/** The skill in each component's prompt, until the user removes it. */
export const quickPromptSkills = new WeakMap<QZ_Component, Skill>();

/** The fields that a skill adds to a request for the content of this component. A conversion, which keeps what is there, goes without. */
export function skillFields(component: QZ_Component): { instructions?: string } {
  const { systemPrompt } = quickPromptSkills.get(component) ?? {};
  return systemPrompt ? { instructions: systemPrompt } : {};
}

/** The part of a toolbar's prompt that takes a skill. */
export class PromptSkill {
  /** The hint that a component's prompt had when its skill was applied. */
  private readonly hints = new WeakMap<QZ_Component, string>();

  constructor(
    private readonly editor: EditorController,
    private readonly toolbar: { readonly element: HTMLElement; renderNow(): void },
  ) {}

  /** What a skill asks for, in the place of the hint for which it was applied. Any other hint stays its own. */
  hintFor(component: QZ_Component, own: string): string {
    const { placeholderText } = quickPromptSkills.get(component) ?? {};
    return (this.hints.get(component) === own && placeholderText) || own;
  }

  /** A button that leads to the skills, or the one that is applied. `hint` is what the prompt shows without one. */
  draw(component: QZ_Component, hint: string): unknown {
    if (!qz_main.IDEAMODE || qz_main.FILEMODE || !this.editor.hasFeature('aiManagerController')) return '';
    return [qz_main.brandKitController?.promptPill(component, () => this.focusPrompt()), this.drawSkill(component, hint)];
  }

  private drawSkill(component: QZ_Component, hint: string): unknown {
    const skill = quickPromptSkills.get(component);
    if (!skill) return toolButton('Apply a skill', 'wand', () => void this.choose(component, hint));
    return html`<span class="qz-tag editor-prompt-skill" id="qzQuickPromptSkillPill_${component.eid}">
      ${icon('wand')}<button class="qz-clip" title="Choose another skill" @click=${() => this.choose(component, hint)}>${skill.name || 'Skill'}</button>
      <button class="qz-tool is-small" aria-label="Remove ${skill.name}" @click=${() => this.clear(component)}>${icon('x')}</button>
    </span>`;
  }

  apply(component: QZ_Component, skill: Skill, hint: string): void {
    quickPromptSkills.set(component, skill);
    this.hints.set(component, hint);
    this.toolbar.renderNow();
    this.focusPrompt();
    display_ActionIndicator('Skill applied');
  }

  clear(component: QZ_Component): void {
    quickPromptSkills.delete(component);
    this.toolbar.renderNow();
    this.focusPrompt();
  }

  private focusPrompt(): void {
    this.toolbar.element.querySelector<HTMLElement>('.editor-prompt > input')?.focus();
  }

  private async choose(component: QZ_Component, hint: string): Promise<void> {
    const skill = await (await this.editor.use('aiManagerController'))?.openSkillsForQuickPrompt?.(component);
    if (skill && component.onPage) this.apply(component, skill, hint);
    // A brand kit may have been applied instead.
    else this.focusPrompt();
  }
}
