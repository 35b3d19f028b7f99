/*
 * Offers three AI actions, all fed by one prompt field, for a selection that holds a group or more
 * than one item. The selected items are turned into a list of components through the editor and
 * the page's group manager. The first of that list identifies the running job, and a click hands
 * the whole list with the prompt to the AI source through the inherited `work`.
 */
import { html } from 'lit';
import { isPromptTooLong, offersAI, requireAI } from '#common/utils/ai.ts';
import { alert } from '#common/widgets/questions.ts';
import type { Rework } from '#contract/ai/hands.ts';
import { isGroup } from '../../model/PropertyStore.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import { aiSource } from '../base/ai-source.ts';
import { AskingSettings } from './AskingSettings.ts';

/** What the AI does with a group or with several components. */
const deeds: Readonly<Record<Rework, string>> = { convert: 'Make it a finished screen', fillimage: 'Fill the pictures', remix: 'Remix' };

/** A screen that was drawn of single parts becomes a finished one, gets its pictures, or another face. */
export class QZ_AISelectionSettings extends AskingSettings {
  override readonly title = 'AI for the selection';
  override readonly icon = 'wand';
  override readonly needs = 'defaults' as never;

  override get isNeeded() {
    const { items = [] } = this.settingsHolder;
    return !qz_main.IDEAMODE && this.editor.EDITOR && offersAI() && (items.length > 1 || items.some(isGroup));
  }

  protected override get subject() {
    return this.members[0];
  }

  protected override asking() {
    const button = ([deed, label]: [string, string]) =>
      html`<button class="qz-btn is-wide" data-type=${deed} @click=${() => this.execute(deed as Rework)}>${label}</button>`;
    return [this.promptField('What to mind, or to change'), ...Object.entries(deeds).map(button)];
  }

  private get members(): readonly QZ_Component[] {
    const { items = [] } = this.settingsHolder;
    // Without a page the list is empty, so `subject` is undefined and `execute` stops at its first
    // check.
    return this.editor.page?.groupManager.componentsOf(this.editor.withContents(items)) ?? [];
  }

  private async execute(deed: Rework): Promise<void> {
    const { members, prompt } = this;
    // `requireAI` comes last, so it is not asked for an empty selection or a prompt that is too
    // long. Filling pictures is the one deed that passes false to it.
    if (members.length === 0 || isPromptTooLong(prompt) || !requireAI(deed !== 'fillimage')) return;
    if (deed === 'remix' && !prompt) return alert('Prompt cannot be empty.');
    // One component of another kind is enough to go on: two placeholders stop here, a placeholder
    // and a text do not.
    if (deed === 'fillimage' && members.every(({ NAME }) => NAME === 'QZ_ImageComp'))
      return alert('Do not select only image placeholders. Select the entire wireframe for context');
    await this.work('Working on the selection', (signal) => aiSource()?.reworkSelection(deed, members, prompt, signal));
  }
}
