/*
 * Keeps one chat dialog in the page and joins three parts: the conversation holds the turns, the
 * view draws them, and the action controller carries out the calls in replies. Words go from the
 * box through ask to the conversation, which reports back through follow, while notices of the
 * channel come in through receive. The classes active and closing together with the hidden
 * attribute make up the dialog's state: shown, on its way out, or gone. The owner hears of changes
 * through the changed callback.
 */
import './veka.css';
import { html, render } from 'lit';
import { icon } from '#common/icons.ts';
import { toolButton } from '#common/widgets/controls.ts';
import { emptyState } from '#common/widgets/empty-state.ts';
import type { AssistantNews, OfferedPack } from '#contract/ai/assistant.ts';
import { Conversation } from '#subjects/assistant/Conversation.ts';
import { ConversationView } from '#subjects/assistant/ConversationView.ts';
import { Ping, soundChanges, soundToggle } from '#subjects/assistant/sound.ts';
import type { QZ_Main } from '../QZ_Main.ts';
import { checkHighestScoreType } from './highest-score.ts';
import { QZ_QuazelActionController } from './QZ_QuazelActionController.ts';

/** The conversation with Veka in a dialog over the dashboard, on the channel of its notices. */
export class VekaChat {
  private readonly element = Object.assign(document.createElement('section'), {
    className: 'qzVekaDialogCls',
    role: 'dialog',
    ariaLabel: 'Veka',
    hidden: true,
  });
  /**
   * The callbacks look up main and actionController only when they are called; the constructor
   * assigns actionController after this initializer has run.
   */
  readonly conversation = new Conversation(
    (data, calltype) => this.main.dashboardRtcController.halvoroCall(data, calltype),
    (news) => this.follow(news),
    (reply) => this.actionController.execFunction(reply),
  );
  private readonly view = new ConversationView(this.conversation, {
    send: (words) => this.ask(words),
    escape: () => this.hideChat(),
    greeting: () => emptyState('Ask Veka', { icon: 'sparkles', text: 'How something is done in Quazel, or for a new project.' }),
    showsNames: true,
  });
  private readonly actionController: QZ_QuazelActionController;
  private readonly ping = new Ping(
    () => this.conversation.isWaiting,
    () => {},
  );
  /**
   * Whether the conversation was thinking when follow last got past its early return; compared
   * with the present state, it shows the moment when thinking ends.
   */
  private wasThinking = false;

  constructor(
    private readonly main: QZ_Main,
    /** The dialog has opened or closed, or Veka has begun or ended to think. */
    private readonly changed: () => void,
  ) {
    const { dashboardRtcController: channel, dashboardController, lifetime } = main;
    this.actionController = new QZ_QuazelActionController(
      () => dashboardController.projectController.creator(),
      () => this.hideChat(),
    );
    channel.follow({
      halvoro: (notice) => this.receive(notice as unknown as AssistantNews),
      'ai-tool-start': ({ label }) => this.showToolLoader(String(label)),
    });
    channel.onLeave(() => this.conversation.failActiveTurn(dropped));
    soundChanges.addEventListener('change', () => this.renderNow(), { signal: lifetime });
    document.body.append(this.element);
  }

  get isShown(): boolean {
    return this.element.classList.contains('active');
  }

  /** Gone for good, unlike while it is on its way out. */
  get isHidden(): boolean {
    return this.element.hidden;
  }

  openChat(): void {
    if (this.isShown) return;
    this.show();
    this.view.box.focus();
  }

  private show(): void {
    const { element, view } = this;
    element.hidden = false;
    // This also calls off a hideChat that still waits for its animation, since that looks for this
    // class before it hides the element.
    element.classList.remove('closing');
    element.classList.add('active');
    this.renderNow();
    view.following.restore();
    this.changed();
  }

  /** Hides the chat after its animation, which takes no time where motion is reduced. */
  async hideChat(): Promise<void> {
    const { element, view } = this;
    if (!this.isShown) return;
    view.following.leave();
    // Only a focus inside the dialog is moved, and before the dialog goes, so that it is not lost
    // with the hidden element.
    if (element.contains(document.activeElement)) document.getElementById('qzVekaLauncher')?.focus();
    element.classList.replace('active', 'closing');
    // A cancelled animation rejects its finished promise; allSettled lets the closing go on all
    // the same.
    await Promise.allSettled(element.getAnimations().map(({ finished }) => finished));
    // The chat may have been opened again.
    if (!element.classList.contains('closing')) return;
    element.classList.remove('closing');
    element.hidden = true;
    this.changed();
  }

  ask(words: string): void {
    const { conversation, view } = this;
    // While a turn runs nothing is sent: the words wait in the box, unless it already holds a
    // text, which then stays.
    if (conversation.isBusy) {
      view.box.text ||= words;
      view.redraw();
      return;
    }
    view.box.text = '';
    void conversation.ask(words, () => ({}));
    view.renderNow(() => view.following.rejoin());
  }

  /** What had no answer is there for another try. */
  private returnWords(): void {
    // Words typed in the meantime are kept, as only an empty box is filled.
    this.view.box.text ||= this.conversation.asked;
    this.view.renderNow();
  }

  private receive(news: AssistantNews): void {
    const { data } = news;
    // Packs become a card only when the conversation accepts the news and they are not outweighed
    // by the articles.
    if (!this.conversation.receive(news) || !data?.uipacks || checkHighestScoreType(data) !== 'uipacks') return;
    const pack = (offered: OfferedPack) =>
      html`<button class="qz-btn qzHVOUIPackCls" @click=${() => this.actionController.addPack(offered)}>${icon('components')}${offered.name}</button>`;
    this.conversation.addCard(() => html`<div class="veka-packs">${data.uipacks?.map(pack)}</div>`);
  }

  /** What Veka does now, in a word, beside the running turn. */
  showToolLoader(label: string): void {
    this.conversation.toolLabel = label;
    this.view.renderNow();
  }

  private renderNow(): void {
    const { conversation, view, element } = this;
    render(
      html`<header class="qz-line">
          ${icon('sparkles')}<strong class="qz-grow">Veka</strong>${soundToggle()}
          ${toolButton('Reset memory', 'refresh', () => conversation.resetMemorySession())}
          ${toolButton('Close', 'x', () => this.hideChat())}
        </header>
        ${view.element}`,
      element,
    );
    view.renderNow();
  }

  private follow(news?: 'first words' | 'words' | 'end'): void {
    const { conversation, view, wasThinking } = this;
    // Both 'first words' and 'words' are shown here, but 'words' goes no further, so the later
    // pieces of an answer skip the sound and the redraw below.
    if (news?.endsWith('words')) view.showWords();
    if (news === 'words') return;
    if (news) this.ping.play();
    this.wasThinking = conversation.thinking;
    // The dots beside its name have given way to an answer, which is there to be read. The focus stays where the user works.
    if (wasThinking && !conversation.thinking && this.isHidden && conversation.lastXResponse) this.show();
    view.renderNow();
    if (!news) view.following.toEnd();
    this.changed();
    if (news !== 'end') return;
    if (conversation.hasFailed) this.returnWords();
    const { lastXResponse: answer } = conversation;
    // A finished turn is shown from the start of its answer, whereas a call without news goes to
    // the end.
    view.following.toStartOf(answer && view.elementOf(answer));
  }
}

/**
 * Only the onLeave callback reads this, when the module has long been evaluated, so it can stand
 * below the class.
 */
const dropped =
  "The connection to Quazel dropped while Veka was working, so the response can't reach this session. Please resend your message.";
