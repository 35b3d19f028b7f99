import './assistant.css';
import { render } from 'lit';
import type { AssistantNews } from '../../../../../contract/ai/assistant.ts';
import { requireAI } from '../../../common/utils/ai.ts';
import { display_ActionIndicator } from '../../../common/utils/notices.ts';
import { focusCanvas } from '../../../common/widgets/canvas-focus.ts';
import { toolButton } from '../../../common/widgets/controls.ts';
import { closePopovers } from '../../../common/widgets/popover.ts';
import { type Context, Conversation } from '../../../subjects/assistant/Conversation.ts';
import { ConversationView } from '../../../subjects/assistant/ConversationView.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { type DockAgent, dockHead } from '../../window/dock.ts';

/** Veka in the dock of an editor. */
export class AssistantController implements DockAgent {
  readonly vekaDockClass: string = '';
  readonly dockTitle = 'Veka';
  readonly dockIcon = 'sparkles';
  readonly card = Object.assign(document.createElement('div'), { className: 'assistant' });
  readonly conversation = new Conversation(
    async (data, calltype) => (qz_main.rtc ? qz_main.rtc.halvoroCall(data, calltype) : 'There is no connection to the service.'),
    (news) => this.follow(news),
  );
  readonly view = new ConversationView(this.conversation, {
    send: (words) => this.askQuestion2X(words),
    escape: () => focusCanvas(this.card),
  });
  /** The models that the user has chosen, by the field of a request that names them. */
  readonly selectedModels: Record<string, string> = {};

  constructor(readonly editor: EditorController) {
    this.renderNow();
  }

  get thinking(): boolean {
    return this.conversation.thinking;
  }

  get streamingReply(): boolean {
    return this.conversation.streamingReply;
  }

  get isOpen(): boolean {
    return this.editor.dockAgent === this;
  }

  /** The launcher shows that Veka works where nobody sees it. */
  get isWorkingUnseen(): boolean {
    return this.thinking && !this.editor.dockAgent;
  }

  openChat(): void {
    if (this.isOpen) return;
    this.show();
    this.view.box.focus();
  }

  hideChat(): void {
    this.editor.enterAgentMode(null);
  }

  toggle(): void {
    if (this.isOpen) this.hideChat();
    else this.openChat();
  }

  exitChatMode(): void {
    closePopovers(this.card);
    if (this.card.contains(document.activeElement)) focusCanvas(this.card);
  }

  /** Asks in the user's name. What stands in the composer stays there. */
  openAndSendMessage(words: string): void {
    this.openChat();
    if (this.conversation.isBusy) display_ActionIndicator('Veka is still answering. Ask again in a moment.');
    else this.ask(words);
  }

  askQuestion2X(words: string): void {
    if (this.ask(words)) this.view.box.text = '';
  }

  receive(news: AssistantNews): void {
    this.conversation.receive(news);
  }

  failActiveTurn(message: string): void {
    this.conversation.failActiveTurn(message);
  }

  renderNow(): void {
    const tools = toolButton('Reset memory', 'refresh', () => this.conversation.resetMemorySession());
    render([dockHead(this.editor, this, tools), this.view.element], this.card);
    this.view.renderNow();
  }

  /** What goes with a question: here what skills and the like add to every request. */
  protected async context(words: string): Promise<Context> {
    const { prompt: question = words, ...joined } = (await qz_main.rtc?.joinAll({ prompt: words })) ?? {};
    return { ...joined, question };
  }

  private ask(words: string): boolean {
    if (!requireAI()) return false;
    void this.conversation.ask(words, () => this.context(words));
    this.view.renderNow(() => this.view.following.rejoin());
    return true;
  }

  private show(): void {
    const { editor } = this;
    editor.enterAgentMode(this);
    editor.view?.renderNow();
    this.view.renderNow(() => this.view.following.restore());
  }

  private follow(news?: 'first words' | 'words' | 'end'): void {
    const { view, editor, conversation } = this;
    // Nobody has asked for the focus: it stays where the user works.
    if (news && news !== 'words' && !editor.dockAgent) this.show();
    if (news === 'words') {
      view.showWords();
      return;
    }
    view.renderNow();
    editor.redraw();
    const { lastXResponse: answer } = conversation;
    if (news === 'end') view.following.toStartOf(answer && view.elementOf(answer));
  }
}

declare global {
  interface QZ_Main {
    hvoController?: AssistantController;
  }
}
