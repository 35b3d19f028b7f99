/*
 * Connects the dashboard to the Veka chat through a prompt box on the home view and a button in
 * the side. The chat's code is imported at the first use, and one `VekaChat` is then kept for all
 * later calls. The chat calls `follow` back, which adjusts the prompt box and redraws. Until a
 * chat exists, it counts as neither shown nor thinking.
 */
import { html, nothing, type TemplateResult } from 'lit';
import { icon } from '#common/icons.ts';
import { lacksModel, requireAI } from '#common/utils/ai.ts';
import type { QZ_Main } from '../QZ_Main.ts';
import type { VekaChat } from './VekaChat.ts';

/** What one could ask: the box on the home view shows one after the other. */
const samples = [
  'Ask Veka anything',
  'How do I share a board?',
  'A wireframe for a bakery',
  'Where are my deleted projects?',
  'Plan our summer party',
];
const sampleTime = 5000;

/** Veka on the dashboard: the box on its home view and the row in its side. The chat itself comes when it is first opened. */
export class DashboardAssistant {
  private chat?: VekaChat;
  private isPromptExpanded = true;
  private sample = 0;

  constructor(private readonly main: QZ_Main) {
    const turn = setInterval(() => {
      // Ticks are skipped while the ticker would not be seen, so the sample stays where it was and
      // no redraw is wasted.
      if (!this.isTickerShown || !main.HOME || document.hidden) return;
      // Wraps around: with five samples, 4 is followed by 0.
      this.sample = (this.sample + 1) % samples.length;
      main.redraw();
    }, sampleTime);
    // Without this the timer would go on redrawing a dashboard that has ended.
    main.lifetime.addEventListener('abort', () => clearInterval(turn));
  }

  get thinking(): boolean {
    return this.chat?.conversation.thinking ?? false;
  }

  /** The home view has opened. */
  showHomePrompt(): void {
    // Does not redraw; the box is expanded from the next draw on.
    this.isPromptExpanded = true;
  }

  async openChat(): Promise<void> {
    // When this says no, the chat's code is not even loaded.
    if (!requireAI()) return;
    (await this.load()).openChat();
  }

  async openAndSendMessage(words: string): Promise<void> {
    if (!requireAI()) return;
    const chat = await this.load();
    // The chat is opened before the words are put to it, so the user sees the answer come.
    chat.openChat();
    chat.ask(words);
  }

  async toggle(): Promise<void> {
    if (!requireAI()) return;
    const chat = await this.load();
    if (chat.isShown) await chat.hideChat();
    else chat.openChat();
  }

  drawHomePrompt(): TemplateResult | typeof nothing {
    // Nobody would answer.
    if (lacksModel()) return nothing;
    const ask = (event: Event) => {
      event.preventDefault();
      // The input is the form's one control, so it comes first in `elements`. Another control
      // placed before it would be read instead.
      const [field] = (event.currentTarget as HTMLFormElement).elements as unknown as [HTMLInputElement];
      const words = field.value.trim();
      field.value = '';
      // Blank input just opens the chat.
      void (words ? this.openAndSendMessage(words) : this.openChat());
    };
    return html`<form id="qzHomeVekaPromptBox" class="qz-field is-large ${this.isPromptExpanded ? 'qzHomeVekaPromptExpanded' : ''}" @submit=${ask}>
      ${icon('sparkles')}<input aria-label="Ask Veka" placeholder=${this.isTickerShown ? ' ' : 'Ask Veka'} autocomplete="off" maxlength="10000" />
      <span id="qzHomeVekaPromptTicker" aria-hidden="true" ?hidden=${!this.isTickerShown}>${samples[this.sample]}</span>
    </form>`;
  }

  /** Draws the button that opens Veka. It has a spinner while Veka thinks in a hidden chat. */
  drawLauncher(): TemplateResult {
    const isShown = this.chat?.isShown ?? false;
    const loader = html`<i id="qzVekaLauncherLoader" class="qz-spinner" role="status" aria-label="Veka is thinking"></i>`;
    return html`<button id="qzVekaLauncher" class="qz-row" aria-pressed=${isShown} @click=${() => this.toggle()}>
      ${this.thinking && this.chat?.isHidden ? loader : icon('sparkles')}Veka
    </button>`;
  }

  private get isTickerShown(): boolean {
    return !this.chat?.isShown && !this.thinking;
  }

  private async load(): Promise<VekaChat> {
    const { VekaChat } = await import('./VekaChat.ts');
    // Assigned after the await, so two calls that wait for the import together still share one
    // chat: the first makes it, the second finds it.
    this.chat ??= new VekaChat(this.main, () => this.follow());
    return this.chat;
  }

  private follow(): void {
    const { chat, main } = this;
    // A shown chat collapses the box. It expands again on the home view once the chat is gone and
    // has stopped thinking; otherwise it stays as it was.
    if (chat?.isShown) this.isPromptExpanded = false;
    else if (main.HOME && !this.thinking) this.isPromptExpanded = true;
    main.redraw();
  }
}
