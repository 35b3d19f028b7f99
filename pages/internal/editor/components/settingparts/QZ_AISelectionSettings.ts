import { html } from 'lit';
import { tellProblem } from '#common/problems.ts';
import { isPromptTooLong, offersAI, requireAI } from '#common/utils/ai.ts';
import { textArea } from '#common/widgets/controls.ts';
import { busyLine } from '#common/widgets/progress.ts';
import { alert } from '#common/widgets/questions.ts';
import type { Rework } from '#contract/ai/hands.ts';
import { isGroup } from '../../model/PropertyStore.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import { aiSource } from '../base/ai-source.ts';
import { SettingsPart } from '../base/SettingsPart.ts';

/** What the AI does with a group or with several components. */
const deeds: Readonly<Record<Rework, string>> = { convert: 'Make it a finished screen', fillimage: 'Fill the pictures', remix: 'Remix' };

/** What is under way, by the first component that it is about. */
const jobs = new WeakMap<object, AbortController>();

/** A screen that was drawn of single parts becomes a finished one, gets its pictures, or another face. */
export class QZ_AISelectionSettings extends SettingsPart {
  override readonly title = 'AI for the selection';
  override readonly icon = 'wand';
  override readonly needs = 'defaults' as never;
  private prompt = '';

  override get isNeeded() {
    const { items = [] } = this.settingsHolder;
    return !qz_main.IDEAMODE && this.editor.EDITOR && offersAI() && (items.length > 1 || items.some(isGroup));
  }

  override controls() {
    const job = jobs.get(this.members[0] ?? this);
    if (job)
      return [
        html`<div class="is-wide">${busyLine('Working on the selection')}</div>`,
        html`<button class="qz-btn is-wide" @click=${() => job.abort()}>Cancel</button>`,
      ];
    const write = (prompt: string) => {
      this.prompt = prompt;
    };
    const button = ([deed, label]: [string, string]) =>
      html`<button class="qz-btn is-wide" data-type=${deed} @click=${() => this.execute(deed as Rework)}>${label}</button>`;
    return [
      textArea('What to mind, or to change', { value: this.prompt, write, preview: write }, { width: 'wide' }),
      ...Object.entries(deeds).map(button),
    ];
  }

  private get members(): readonly QZ_Component[] {
    const { items = [] } = this.settingsHolder;
    return this.editor.page?.groupManager.componentsOf(this.editor.withContents(items)) ?? [];
  }

  private async execute(deed: Rework): Promise<void> {
    const { members } = this;
    const [first] = members;
    const prompt = this.prompt.trim();
    if (!first || isPromptTooLong(prompt) || !requireAI(deed !== 'fillimage')) return;
    if (deed === 'remix' && !prompt) return alert('Prompt cannot be empty.');
    if (deed === 'fillimage' && members.every(({ NAME }) => NAME === 'QZ_ImageComp'))
      return alert('Do not select only image placeholders. Select the entire wireframe for context');
    const job = new AbortController();
    jobs.set(first, job);
    this.renderNow();
    try {
      await aiSource()?.reworkSelection(deed, members, prompt, job.signal);
      if (this.prompt.trim() === prompt) this.prompt = '';
    } catch (error) {
      if (!job.signal.aborted) tellProblem(error);
    }
    jobs.delete(first);
    this.renderNow();
  }
}
