import { html } from 'lit';
import { tellProblem } from '#common/problems.ts';
import { isPromptTooLong, offersAI, requireAI } from '#common/utils/ai.ts';
import { textArea } from '#common/widgets/controls.ts';
import { busyLine } from '#common/widgets/progress.ts';
import { alert } from '#common/widgets/questions.ts';
import { aiSource } from '../base/ai-source.ts';
import type { Generated } from '../base/GeneratingToolbar.ts';
import { SettingsPart } from '../base/SettingsPart.ts';

/** Whose texts the AI is writing, each with what ends it. */
const jobs = new WeakMap<object, AbortController>();

/** Has a text written, or the present one rewritten. */
export class QZ_AITextSettings extends SettingsPart<{ text: string }> {
  override readonly title = 'Write with AI';
  override readonly icon = 'sparkles';
  override readonly needs = 'text';
  private prompt = '';

  /** Where the AI writes all that a component holds, that has a button of its own. */
  override get isNeeded() {
    return super.isNeeded && offersAI() && !this.kinds.some((kind) => isWritten(kind as Partial<Generated>));
  }

  override controls() {
    const job = jobs.get(this.components[0] ?? this);
    if (job)
      return [
        html`<div class="is-wide">${busyLine('Writing the text')}</div>`,
        html`<button class="qz-btn is-wide" @click=${() => job.abort()}>Cancel</button>`,
      ];
    const prompt = { value: this.prompt, write: this.setPrompt, preview: this.setPrompt };
    const button = ([kind, label]: [string, string]) =>
      html`<button class="qz-btn" @click=${() => this.genTextExec(kind)}>${label}</button>`;
    return [
      textArea('What it should say', prompt, { id: `qzComponentAITextPrompt_${this.eid}`, width: 'wide' }),
      ...Object.entries(this.value('text') ? kinds : { gentext: kinds.gentext }).map(button),
    ];
  }

  private readonly setPrompt = (prompt: string): void => {
    this.prompt = prompt;
  };

  private async genTextExec(kind: string): Promise<void> {
    const [component] = this.components;
    const prompt = this.prompt.trim();
    if (kind === 'gentext' && !prompt) void alert('Prompt cannot be empty.');
    if ((kind === 'gentext' && !prompt) || !component || isPromptTooLong(prompt) || !requireAI()) return;
    const rewrite = kind === 'gentext' ? {} : { genTextType: kind, existingText: component.text };
    // A new text goes into all that are selected; each of them says something else, so only one is rewritten.
    const all = kind === 'gentext' && this.components.length > 1 && { components: this.components.map(({ cid }) => cid) };
    const request = { prompt, aitone: 'nostyle', textLength: 100, component: component.eid, ...all, ...rewrite };
    const job = new AbortController();
    jobs.set(component, job);
    this.renderNow();
    try {
      await aiSource()?.aiToolSync(request, 'gentext', job.signal);
      if (this.prompt.trim() === prompt) this.prompt = '';
    } catch (error) {
      tellProblem(error);
    }
    jobs.delete(component);
    this.renderNow();
  }
}

const kinds = { gentext: 'Write', rephrase: 'Rephrase', makelonger: 'Make longer', makeshorter: 'Make shorter' };

const isWritten = ({ generating }: Partial<Generated>) => generating !== undefined && !generating.onlyCreates;
