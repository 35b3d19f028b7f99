import { html } from 'lit';
import { isPromptTooLong, offersAI, requireAI } from '#common/utils/ai.ts';
import { alert } from '#common/widgets/questions.ts';
import { aiSource } from '../base/ai-source.ts';
import type { Generated } from '../base/GeneratingToolbar.ts';
import { AskingSettings } from './AskingSettings.ts';

/** The settings of a text that the AI writes or rewrites. */
export class QZ_AITextSettings extends AskingSettings<{ text: string }> {
  override readonly title = 'Write with AI';
  override readonly icon = 'writing';
  override readonly needs = 'text';

  /** A component whose whole content the AI writes has a button of its own for that. */
  override get isNeeded() {
    return super.isNeeded && offersAI() && !this.kinds.some((kind) => isWritten(kind as Partial<Generated>));
  }

  protected override get subject() {
    return this.components[0];
  }

  protected override asking() {
    const button = ([kind, label]: [string, string]) =>
      html`<button class="qz-btn" @click=${() => this.genTextExec(kind)}>${label}</button>`;
    return [
      this.promptField('What it should say', `qzComponentAITextPrompt_${this.eid}`),
      ...Object.entries(this.value('text') ? kinds : { gentext: kinds.gentext }).map(button),
    ];
  }

  private async genTextExec(kind: string): Promise<void> {
    const { components, prompt } = this;
    const [component] = components;
    if (kind === 'gentext' && !prompt) void alert('Prompt cannot be empty.');
    if ((kind === 'gentext' && !prompt) || !component || isPromptTooLong(prompt) || !requireAI()) return;
    const rewrite = kind === 'gentext' ? {} : { genTextType: kind, existingText: component.text };
    // A new text goes into all that are selected; each of them says something else, so only one is rewritten.
    const all = kind === 'gentext' && components.length > 1 && { components: components.map(({ cid }) => cid) };
    const request = { prompt, aitone: 'nostyle', textLength: 100, component: component.eid, ...all, ...rewrite };
    await this.work('Writing the text', (signal) => aiSource()?.aiToolSync(request, 'gentext', signal));
  }
}

const kinds = { gentext: 'Write', rephrase: 'Rephrase', makelonger: 'Make longer', makeshorter: 'Make shorter' };

const isWritten = ({ generating }: Partial<Generated>) => generating !== undefined && !generating.onlyCreates;
