import { html } from 'lit';
import { isPromptTooLong, requireAI } from '../../../common/utils/ai.ts';
import { textArea } from '../../../common/widgets/controls.ts';
import { busyLine } from '../../../common/widgets/progress.ts';
import { alert } from '../../../common/widgets/questions.ts';
import { SettingsPart } from '../base/SettingsPart.ts';

declare module '../../room/RoomController.ts' {
  interface RoomController {
    /** Asks for generated content. The answer comes as a message of the room. */
    aiToolSync?(data: object, type: 'gentext' | 'genmindcove'): void;
  }
}

/** Has a text written, or the present one rewritten. */
export class QZ_AITextSettings extends SettingsPart<{ text: string }> {
  override readonly title = 'Write with AI';
  override readonly icon = 'sparkles';
  override readonly needs = 'text';
  private prompt = '';

  override get isNeeded() {
    return super.isNeeded && qz_main.rtc?.aiToolSync !== undefined;
  }

  override controls() {
    if (qz_main.rtc?.genPending.has('aitool:gentext')) return [busyLine('Writing the text')];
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

  private genTextExec(kind: string): void {
    const [component] = this.components;
    const prompt = this.prompt.trim();
    if (kind === 'gentext' && !prompt) void alert('Prompt cannot be empty.');
    else if (component && !isPromptTooLong(prompt) && requireAI()) {
      this.prompt = '';
      const rewrite = kind === 'gentext' ? {} : { genTextType: kind, existingText: component.text };
      qz_main.rtc?.aiToolSync?.({ prompt, aitone: 'nostyle', textLength: 100, component: component.eid, ...rewrite }, 'gentext');
      this.renderNow();
    }
  }
}

const kinds = { gentext: 'Write', rephrase: 'Rephrase', makelonger: 'Make longer', makeshorter: 'Make shorter' };
