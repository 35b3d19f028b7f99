import { html, nothing, render } from 'lit';
import { type IconName, icon } from '#common/icons.ts';
import { tellProblem } from '#common/problems.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { postAsUser } from '#common/remote.ts';
import { requireAI } from '#common/utils/ai.ts';
import { keyName } from '#common/utils/key-name.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { focusCanvas } from '#common/widgets/canvas-focus.ts';
import { toolButton } from '#common/widgets/controls.ts';
import { emptyState } from '#common/widgets/empty-state.ts';
import { type MenuItem, openMenu } from '#common/widgets/menu.ts';
import { closePopovers } from '#common/widgets/popover.ts';
import type { AssistantNews } from '#contract/ai/assistant.ts';
import type { AskedLook, AssistantWish } from '#contract/ai/hands.ts';
import { picturesToken } from '#contract/ai/pictures-token.ts';
import { selectionInWords } from '#contract/ai/selection-in-words.ts';
import type { ProjectStart } from '#contract/ai/start-prompt.ts';
import type { HandoffMessage } from '#contract/rooms/chat.ts';
import { type Attachment, attachmentChip } from '#subjects/assistant/Attachment.ts';
import { type Context, Conversation } from '#subjects/assistant/Conversation.ts';
import { ConversationView, composerHint, type ViewOptions } from '#subjects/assistant/ConversationView.ts';
import { type MediaModelKind, modelItems } from '#subjects/assistant/models.ts';
import { Ping, soundChanges, soundToggle } from '#subjects/assistant/sound.ts';
import type { Skill } from '#subjects/skills/skill.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { aiSource } from '../../components/base/ai-source.ts';
import { changeTarget, componentsIn, summaryOf } from '../../generating/about.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';
import { type DockAgent, dockHead } from '../../window/dock.ts';
import { attachItems, readText, sentPicture } from './attaching.ts';
import { Handoff } from './Handoff.ts';
import type { QZ_QuazelActionController } from './QZ_QuazelActionController.ts';

/** The options of a question that another part of the window sends. */
export interface Sending {
  readonly scrollToStart?: boolean;
  /** What is attached in the composer goes along. */
  readonly withAttachment?: boolean;
  /** The form that asks says enough of what is wanted: no quick questions come before the answer. */
  readonly isSettled?: boolean;
  /** The shapes that a diagram is to have. */
  readonly pack?: string | undefined;
}

/** How many of the components that were made go with a question. */
const SESSION_CID_LIMIT = 10;

/** Veka in the dock of an editor. A board adds its own in a subclass. */
export class AssistantController<Editor extends EditorController = EditorController> implements DockAgent {
  readonly vekaDockClass: string = '';
  readonly card = Object.assign(document.createElement('div'), { className: 'assistant' });
  readonly conversation = new Conversation(
    (data, calltype) => this.callService(data, calltype),
    (news) => this.follow(news),
    async (reply, signal) => (await this.actions()).execFunction(reply, signal),
  );
  readonly view = new ConversationView(this.conversation, this.viewOptions());
  readonly handoff: Handoff;
  /** The models that the user has chosen, by the field of a request that names them. */
  readonly selectedModels: Partial<Record<MediaModelKind, string>> = {};
  attachment: Attachment | null = null;
  activeSkill: Skill | null = null;
  /** The next answer is read from its beginning, wherever the list stands. */
  protected startsAtAnswer = false;
  /** What the last question was about, if anything. */
  asked: readonly QZ_Component[] = [];
  /** The page on which it was asked. */
  askedPage: QZ_Page | null = null;
  /** The skill that it goes with. */
  askedSkill: Skill | null = null;
  /** What it carries of a brand kit. */
  askedBrand: Context = {};
  /** What the user has attached for the look of what is made. */
  askedLook: AskedLook = {};
  private pack: string | undefined;
  /** What the running question goes with. */
  private sent: Attachment | null = null;
  /** What was made in this conversation, the newest first. */
  _sessionCids: readonly string[] = [];
  actionController: QZ_QuazelActionController | undefined;
  private wasThinking = false;
  private readonly ping = new Ping(
    () => this.conversation.isWaiting,
    () => this.tellElsewhere(),
  );

  /** The user's own agent answers, where an editor has that. */
  _useLocalAgent(): boolean {
    return false;
  }

  /** Asks before the AI of the service answers again. */
  _confirmDisableLocalAgent?(): Promise<void>;

  /** The component to which the conversation is pinned, where an editor has that. */
  protected getScope?(): QZ_Component | null;

  /** Pins the conversation to a component, where an editor has that. */
  setComponentScope?(component: QZ_Component | null): void;

  constructor(readonly editor: Editor) {
    this.handoff = new Handoff(editor);
    soundChanges.addEventListener('change', () => this.renderNow(), { signal: editor.lifetime });
    // A text field has the keys of the window for itself.
    this.card.addEventListener('keydown', (event) => {
      if (keyName(event) !== 'Ctrl+j') return;
      event.preventDefault();
      this.hideChat();
    });
  }

  get dockTitle(): string {
    return 'Veka';
  }

  get dockIcon(): IconName | undefined {
    return 'sparkles';
  }

  protected async callService(data: object, calltype: string): Promise<string | undefined> {
    return qz_main.rtc ? qz_main.rtc.halvoroCall(data, calltype) : 'There is no connection to the service.';
  }

  protected viewOptions(): ViewOptions {
    return {
      send: (words) => this.askQuestion2X(words),
      escape: () => focusCanvas(this.card),
      greeting: () => emptyState('Ask Veka', { icon: 'sparkles', text: this.greeting }),
      above: () => this.overComposer(),
      attached: () => this.attached(),
      tools: () => this.composerTools(),
    };
  }

  /** What carries out the calls of an answer, loaded with the first. */
  protected async actions(): Promise<QZ_QuazelActionController> {
    this.actionController ??= await this.loadActions().catch((error) => {
      reportError(error);
      throw new Error('This window could not load what it needs for that. Reload it and ask again.');
    });
    return this.actionController;
  }

  protected async loadActions(): Promise<QZ_QuazelActionController> {
    const { QZ_QuazelActionController } = await import('./QZ_QuazelActionController.ts');
    return new QZ_QuazelActionController(this);
  }

  /** What a question can come to in this window, for this user. */
  protected get abilities(): readonly AssistantWish[] {
    if (!aiSource()) return [];
    return this.editor.EDITOR ? ['answer', 'find', 'arrange', 'change', 'create'] : ['answer', 'find'];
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
    if (!this.isOpen) this.show();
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
    this.view.following.leave();
    closePopovers(this.card);
    if (this.card.contains(document.activeElement)) focusCanvas(this.card);
  }

  /** Asks in the user's name, from another part of the window. What stands in the composer stays there. */
  openAndSendMessage(words: string, { scrollToStart = false, withAttachment = false, pack }: Sending = {}): void {
    this.openChat();
    if (!this.conversation.isBusy) {
      this.pack = pack;
      if (this.ask(words, withAttachment ? this.attachment : null)) this.startsAtAnswer = scrollToStart;
      return;
    }
    display_ActionIndicator('Veka is still answering. Ask again in a moment.');
    this.view.box.text ||= words;
    this.view.redraw();
  }

  /** Opens the dock with words that the user can go on with. */
  openWithPrompt(words = ''): void {
    this.openChat();
    if (words) this.view.box.text = words;
    this.view.renderNow();
    this.view.endOfLineFocus();
  }

  /** Asks what the project was made for. */
  begin(start: ProjectStart): void {
    const { words, picture, document } = start;
    if (picture) this.attachment = sentPicture(picture);
    if (document) this.attachment = readText(document);
    this.openChat();
    if (words) this.startsAtAnswer = this.ask(words);
    this.view.renderNow();
  }

  askQuestion2X(words: string): void {
    if (this.ask(words)) this.view.box.text = '';
    this.view.redraw();
  }

  receive(news: AssistantNews): void {
    this.conversation.receive(news);
  }

  failActiveTurn(message: string): void {
    this.conversation.failActiveTurn(message);
  }

  resetMemorySession(): void {
    this.conversation.resetMemorySession();
  }

  attach(attachment: Attachment | null): void {
    this.attachment = attachment;
    this.view.renderNow();
    this.view.endOfLineFocus();
  }

  /** Applies a skill to each further question, until the user removes it. */
  applySkill(skill: Skill | null): void {
    this.activeSkill = skill;
    this.showHint();
    // On a board what is selected goes along by itself.
    if (skill?.skillType === 'read' && !this.attachment && !qz_main.IDEAMODE) {
      this.openChat();
      const name = skill.name.replace(/[\\`*_[\]<>]/g, '\\$&');
      this.conversation.say(
        `Skill **${name}** activated. This is a **Read Wireframe** skill — select components on the wireframe and attach as reference before sending your prompt.`,
      );
    }
    this.view.renderNow();
    this.view.box.focus();
  }

  /** What the empty composer says now. */
  showHint(): void {
    this.view.box.hint = this.activeSkill?.placeholderText || this.usualHint;
    this.renderNow();
  }

  /** Opens the list of models beside a button, for all kinds of content or for some. */
  async toggleModelDropup(button: HTMLElement, only?: readonly MediaModelKind[]): Promise<void> {
    const items = await this.modelItems(only);
    if (items.length > 0) openMenu(button, items);
  }

  protected async modelItems(only?: readonly MediaModelKind[]): Promise<MenuItem[]> {
    const choose = (key: MediaModelKind, model: string) => {
      this.selectedModels[key] = model;
    };
    try {
      const offered = await qz_main.rtc?.offeredModels();
      return offered ? modelItems(offered, this.selectedModels, choose, only) : [];
    } catch (error) {
      tellProblem(error);
      return [];
    }
  }

  /** The user looks elsewhere, and may be told in another place too. A service that only relays has an address of its own for that. */
  private tellElsewhere(): void {
    const { id: projectid } = this.editor.projectObj ?? {};
    const { username: userid } = QZ_UserSession.getUser();
    if (!qz_main.rtc || qz_main.rtc.isNumbered) this.conversation.notify();
    else if (projectid && userid) postAsUser('/call/hooks/slack', { action: 'notify_ai_complete', projectid, userid }).catch(() => {});
  }

  /** Draws the conversation with the next frame, wherever it shows. */
  redraw(): void {
    this.view.redraw();
  }

  renderNow(): void {
    render([dockHead(this.editor, this, this.headTools()), this.view.element], this.card);
    this.view.renderNow();
  }

  /** Tells those who join something to a prompt which one asks. */
  protected get prompt(): string {
    return 'chat';
  }

  /** What the next question goes with. */
  protected get skillOfTurn(): Skill | null {
    return this.activeSkill;
  }

  /** What goes with a question. One that was stopped meanwhile leaves what the next is about alone. */
  protected async context(words: string): Promise<Context> {
    const { sent: attachment, skillOfTurn: activeSkill, conversation, selectedComponents: selected } = this;
    const { signal } = conversation;
    const { page } = this.editor;
    this.askedPage = page;
    this.asked = selected;
    this.askedSkill = activeSkill;
    const { prompt: question, ...joined } = (await aiSource()?.joinAll({ prompt: words }, this.prompt)) ?? { prompt: words };
    signal.throwIfAborted();
    this.askedBrand = Object.fromEntries(Object.entries(joined).filter(([name]) => name.startsWith('brand')));
    const instructions = ['instructions' in joined && joined.instructions, activeSkill?.systemPrompt].filter(Boolean).join('\n\n');
    const attached = await attachment?.fields(question, conversation);
    signal.throwIfAborted();
    const { reference: model, style } = (attached ?? {}) as AskedLook;
    this.askedLook = { reference: model, style, withPictures: words.includes(picturesToken) || undefined, pack: this.pack };
    this.pack = undefined;
    return {
      ...joined,
      question,
      ...(page && { page: page.eid }),
      can: this.abilities,
      ...(qz_main.FILEMODE && { inFile: true }),
      ...(instructions && { instructions }),
      ...(activeSkill?.skillType === 'write' && { makes: activeSkill.outputType }),
      ...(this._sessionCids.length > 0 && { made: this._sessionCids }),
      ...(selected.length > 0 && { selected: summaryOf(selected), component: this.target }),
      ...attached,
    };
  }

  /** "It" often means what was made last, of which there may be several by one name. */
  _noteSessionCid(cid: string): void {
    if (!cid) return;
    this._sessionCids = [cid, ...this._sessionCids.filter((known) => known !== cid)].slice(0, SESSION_CID_LIMIT);
    this.handoff.note(cid);
  }

  /** What somebody has asked for in the team chat is made here, and reported there. */
  followHandoff(message: HandoffMessage): Promise<void> {
    return this.handoff.follow(message, async (call) => (await this.actions()).execFunction({ function: call }, this.editor.lifetime));
  }

  protected get selectedComponents() {
    return componentsIn(this.editor.selectedItems);
  }

  /** What a wish to change something is about. */
  protected get target() {
    return changeTarget(this.selectedComponents);
  }

  /** What the composer's plus offers. */
  protected get attachItems(): MenuItem[] {
    return attachItems(this);
  }

  protected composerTools(): unknown {
    const open = ({ currentTarget }: Event) => openMenu(currentTarget as HTMLElement, this.attachItems);
    const skills = async () => (await this.editor.use('aiManagerController'))?.openSkills();
    return [
      toolButton('Add', 'plus', open),
      this.editor.hasFeature('aiManagerController') ? toolButton('Skills', 'wand', skills) : nothing,
    ];
  }

  protected readonly greeting: string = 'About this page, what is selected on it, or anything else.';

  protected overComposer(): unknown {
    return nothing;
  }

  protected attached(): unknown {
    const { attachment, activeSkill: skill } = this;
    const selected = this.selectedComponents;
    return [
      selected.length > 0 && !this.getScope?.()
        ? html`<span class="qz-tag assistant-attached" id="qzVekaSelectionRow" title="What you ask can be about this">
            ${icon('focus-2')}<span class="qz-clip">Selected: ${selectionInWords(summaryOf(selected))}</span>
          </span>`
        : nothing,
      skill
        ? html`<span class="qz-tag assistant-attached" id="qzVekaChatSkillIndicator">
            ${icon('wand')}<span class="qz-clip">${skill.name}</span>
            <button class="qz-tool is-small" aria-label="Remove ${skill.name}" @click=${() => this.applySkill(null)}>${icon('x')}</button>
          </span>`
        : nothing,
      qz_main.brandKitController?.vekaPill(),
      qz_main.aiConnectorsController?.pill('chat', () => this.view.box.focus()),
      attachment ? attachmentChip(attachment, () => this.attach(null)) : nothing,
    ];
  }

  protected get modelSettingsTip(): string {
    return 'Model Settings';
  }

  /** What an empty composer says. */
  get usualHint(): string {
    return composerHint;
  }

  protected headTools(): unknown {
    const models = ({ currentTarget }: Event) => this.toggleModelDropup(currentTarget as HTMLElement);
    return [
      aiSource() ? toolButton(this.modelSettingsTip, 'adjustments-horizontal', models) : nothing,
      soundToggle(),
      toolButton('Reset memory', 'refresh', () => this.resetMemorySession()),
    ];
  }

  protected ask(words: string, attachment = this.attachment): boolean {
    if (!requireAI()) return false;
    this.sent = attachment;
    const drop = () => {
      if (this.attachment === attachment) this.attachment = null;
    };
    let stopped: AbortSignal | undefined;
    const context = async () => {
      stopped = this.conversation.signal;
      try {
        const fields = await this.context(words);
        drop();
        return fields;
      } catch (error) {
        // One that was not sent is still there for the next try; one that nobody can read would spoil that too.
        if (Object(error).name === 'AbortError' && !stopped?.aborted) drop();
        throw error;
      }
    };
    this.startsAtAnswer = false;
    this.actionController?.supersede();
    this.actionController?.beginAnswer();
    void this.conversation.ask(words, context);
    this.view.renderNow(() => this.view.following.rejoin());
    return true;
  }

  /** What had no answer is there for another try, with all that went along. */
  private returnAsked(): void {
    this.view.box.text ||= this.conversation.asked;
    this.attachment ??= this.sent;
    this.view.renderNow();
  }

  private show(): void {
    const { editor } = this;
    this.view.box.keepAs(this.draftName);
    if (this.keepsTalk && editor.projectObj?.id) this.conversation.keepAs(this.draftName);
    editor.enterAgentMode(this);
    editor.view?.renderNow();
    this.renderNow();
    this.view.following.restore();
  }

  /** The name under which a question is kept that was not sent. */
  protected get draftName(): string {
    return `veka_${this.editor.projectObj?.id}`;
  }

  /** What was said is there again when one comes back to the project. */
  protected readonly keepsTalk: boolean = true;

  /** Nobody has asked for the dock, but the user waits for this. */
  protected readonly comesBack: boolean = true;

  protected follow(news?: 'first words' | 'words' | 'end'): void {
    const { view, editor, conversation, startsAtAnswer } = this;
    if (news?.endsWith('words')) view.showWords();
    if (news === 'words') return;
    if (news) this.ping.play();
    // Nobody has asked for the focus: it stays where the user works.
    if (this.comesBack && this.wasThinking && !conversation.thinking && !editor.dockAgent) this.show();
    this.wasThinking = conversation.thinking;
    view.renderNow();
    if (!news) view.following.toEnd();
    editor.redraw();
    if (news !== 'end') return;
    if (conversation.hasFailed) this.returnAsked();
    const { lastXResponse: answer } = conversation;
    if (startsAtAnswer) view.following.rejoin();
    view.following.toStartOf(answer && view.elementOf(answer));
    if (this.card.contains(document.activeElement) || document.activeElement === document.body) view.box.focus();
  }
}

declare global {
  interface QZ_Main {
    hvoController?: AssistantController;
  }
}
