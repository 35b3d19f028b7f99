/*
 * Holds the talk with one persona and shows it in two views, the dock and the component on the
 * board, which share one conversation. context gathers what goes along with a question, and
 * callService decides whether the service or the user's own agent answers. News come back through
 * hear and finish, and follow brings them to the board's view and closes the turn. What is
 * remembered arrives separately through load and onSessionLoaded and is sorted in by Messages.
 * Components made in a turn gather in placed until report or keep tells the service of them.
 */
import { html, nothing } from 'lit';
import { icon } from '#common/icons.ts';
import { tellProblem } from '#common/problems.ts';
import { QZ_Global } from '#common/QZ_Global.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { focusCanvas } from '#common/widgets/canvas-focus.ts';
import { toolButton } from '#common/widgets/controls.ts';
import { openMenu } from '#common/widgets/menu.ts';
import { confirm } from '#common/widgets/questions.ts';
import type { ChosenThing } from '#contract/ai/persona.ts';
import { type HeardOf, longestQuestion, type PersonaHistory, type PersonaNews, type PlacedComponent } from '#contract/rooms/personas.ts';
import type { QZ_AIConceptBuilder_ID } from '#editor/components/workshop/persona/QZ_AIConceptBuilder_ID.ts';
import { haveRead, instructionsOf, noteRead } from '#editor/components/workshop/persona/read-instructions.ts';
import { modelFields } from '#editor/components/workshop/prompt-box/models.ts';
import { _friendlyCompLabel } from '#editor/features/assistant/component-cards.ts';
import type { QZ_QuazelActionController } from '#editor/features/assistant/QZ_QuazelActionController.ts';
import { changeTarget, componentsIn } from '#editor/generating/about.ts';
import type { QZ_Component } from '#editor/model/QZ_Component.ts';
import type { Redrawable } from '#editor/model/render-queue.ts';
import type { Context } from '#subjects/assistant/Conversation.ts';
import { ConversationView, type ViewOptions } from '#subjects/assistant/ConversationView.ts';
import { modelItems } from '#subjects/assistant/models.ts';
import { soundToggle } from '#subjects/assistant/sound.ts';
import { personaAvatar } from '#subjects/personas/persona-avatar.ts';
import type { Skill } from '#subjects/skills/skill.ts';
import type { BoardController } from '../../canvas/BoardController.ts';
import { BoardAssistant } from '../assistant/BoardAssistant.ts';
import type { AIConnectors } from '../connected-apps/AIConnectors.ts';
import { Composer } from './Composer.ts';
import { forgetDock, saveDock } from './dock-state.ts';
import { Messages } from './Messages.ts';

interface LocalTurn {
  readonly ids: readonly string[];
  readonly question: string;
  /**
   * If present, keep hands this to the memory in place of the question.
   */
  readonly userPrompt?: string;
}

/** How many of the selected components go along with a question. */
const mostShared = 30;
const stopped = 'Stopped. Nothing was added.';
const notRead = 'Your own agent does not answer here until you have agreed to the instructions of this persona.';

/**
 * The conversation with one persona. It is Veka's, with another voice and another memory, which the service keeps; the component and the
 * dock show it.
 */
export class PersonaChat extends BoardAssistant {
  override readonly vekaDockClass: string = 'qzVekaCBActive';
  /** The persona stands on the board, so the dock stays closed. */
  protected override readonly comesBack: boolean = false;
  protected override readonly isVeka: boolean = false;
  /** The service keeps it. */
  protected override readonly keepsTalk: boolean = false;
  persona: QZ_AIConceptBuilder_ID | undefined;
  private readonly messages = new Messages(this);
  private readonly dockComposer = new Composer(this, () => this.view);
  private readonly boardComposer = new Composer(this, () => this.boardView);
  /**
   * Takes the options of the dock and replaces those that belong to one view. With the dock's own
   * send and attached, a file chosen on the board would be looked for in the wrong composer.
   */
  readonly boardView: ConversationView = new ConversationView(this.conversation, {
    ...this.viewOptions(),
    mark: crypto.randomUUID(),
    send: (words) => this.send(words, this.boardView, this.boardComposer),
    escape: () => this.persona && focusCanvas(this.persona.element),
    attached: () => [this.sharedChip(), this.appPill, this.boardComposer.attached],
    tools: () => this.boardComposer.tools(),
    hasMore: () => this.boardComposer.hasFile,
  });
  /** What is selected, for the next question. */
  private shared: readonly QZ_Component[] = [];
  /** What the next question takes of a proposal. */
  private confirmed: readonly ChosenThing[] | undefined;
  /** The question whose answer is being carried out, and the memory that it belongs to. */
  private carried: { readonly id: string; readonly sharedMemory: boolean } | undefined;
  /**
   * Components of the running turn: context empties the list, notePlaced adds to it, and report
   * and keep send it to the service.
   */
  private placed: readonly PlacedComponent[] = [];
  /** The question that the user's own agent answers. */
  private local: LocalTurn | undefined;
  /** Instructions that the user's own agent is not to follow. */
  private readonly declined = new Set<string>();
  /** The memory that shows. */
  private loaded: boolean | undefined;
  /**
   * Also the lock of loadOlder, which sets it to false while a request is on its way, so that
   * further scrolling asks for nothing. The answer or a refusal sets it again.
   */
  private hasOlder = false;

  constructor(editor: BoardController) {
    super(editor);
    // A list within 80 pixels of its top asks for older messages. One without height is not
    // showing; its scrollTop is 0 as well, and without the second test it would load for nobody.
    for (const { list } of [this.view, this.boardView])
      list.addEventListener('scroll', () => list.scrollTop <= 80 && list.clientHeight > 0 && this.loadOlder(), { passive: true });
  }

  /** The component may be another object after the page was fetched anew. */
  belongTo(persona: QZ_AIConceptBuilder_ID): void {
    this.persona = persona;
    // The suffix keeps the draft of the board's field apart from one stored under the plain name.
    this.boardView.box.keepAs(`${this.draftName}_board`);
    // At first loaded is undefined, so the first persona always loads. Later the history is
    // fetched again only if the persona has changed between its shared and its unshared memory.
    if (this.loaded !== persona.sharedMemory) this.load();
  }

  override get followed(): readonly Redrawable[] {
    return this.persona && !this.persona.keep ? [this.persona] : [];
  }

  override get dockTitle(): string {
    return this.persona?.characterName || 'Rozuduv Edidori';
  }

  protected override get draftName(): string {
    return `persona_${this.editor.projectObj?.id}_${this.persona?.cid}`;
  }

  override get dockIcon(): undefined {
    return undefined;
  }

  get dockSign(): unknown {
    return this.persona && personaAvatar(this.persona, 24);
  }

  /** An empty board would be left behind where the chat is all there is. */
  readonly leave = (): void => {
    if (qz_main.ZUVIVEVODUR) location.assign(qz_main.HEYVEKA_DASHBOARD ?? `${QZ_Global.serverURL()}heyveka/heyveka`);
    else this.hideChat();
  };

  /** Whether the user can ask. Others only read along. */
  get canAsk(): boolean {
    const { editor, persona } = this;
    return Boolean(persona?.conceptBuilderId) && editor.EDITOR;
  }

  /** The next start of this board brings it back. */
  override openChat(): void {
    super.openChat();
    this.resized();
  }

  resized(): void {
    // A closed dock must not be stored, or the next start would open it. openChat comes through
    // here to store it, and exitChatMode removes the entry again.
    if (this.persona && this.isOpen) saveDock(this.editor, this.persona.cid);
  }

  override exitChatMode(): void {
    super.exitChatMode();
    forgetDock(this.editor);
  }

  focus(): void {
    const view = this.isOpen ? this.view : this.boardView;
    // The component may only just have got its chat.
    if (!this.persona?.keep) this.persona?.renderNow();
    view.renderNow();
    view.box.focus();
  }

  override redraw(): void {
    this.view.redraw();
    this.boardView.redraw();
  }

  override renderNow(): void {
    for (const { list } of [this.view, this.boardView]) list.ariaLabel = `Conversation with ${this.dockTitle}`;
    super.renderNow();
    this.boardView.renderNow();
  }

  /** Asks for what was said, in the memory that counts now. */
  load(): void {
    const { persona } = this;
    // Without a connection loaded stays as it was, so the next belongTo tries again.
    if (!persona || !qz_main.rtc) return;
    this.loaded = persona.sharedMemory;
    // The messages do not come back from this call; they arrive through onSessionLoaded.
    void qz_main.rtc.conceptBuilderCall(persona.memory, 'history');
  }

  onSessionLoaded({ sharedMemory, messages, before, hasOlder }: PersonaHistory): void {
    // The memory may have been switched while the history was on its way. An answer for the other
    // memory is dropped, as it would mix two conversations.
    if (sharedMemory !== this.persona?.sharedMemory) return;
    this.hasOlder = hasOlder;
    // A history without before is the newest part and replaces what shows, except for a turn that
    // is running. One with before is an older part: it is added, and only the loading line goes.
    if (before === undefined) this.messages.clear();
    else this.messages.showLoading(false);
    this.messages.bring(messages);
  }

  /** Everything was forgotten, also what is being asked. */
  forget(sharedMemory: boolean): void {
    if (sharedMemory !== this.persona?.sharedMemory) return;
    // Cleared ahead of the stop, so that follow finds nothing to report into a memory that has
    // just been emptied.
    this.carried = undefined;
    this.conversation.stop();
    this.messages.clear();
    this.renderNow();
  }

  hear(
    name: Exclude<keyof PersonaNews, 'conceptbuilder-done'>,
    { reqid, ...news }: { readonly reqid: string; readonly [field: string]: unknown },
  ): void {
    const { conversation } = this;
    const cmd = name;
    if (name === 'conceptbuilder-token') conversation.receive({ cmd, reqid, text: String(news.data) });
    if (name === 'conceptbuilder-step') conversation.receive({ cmd, reqid, step: news as never });
    if (name === 'conceptbuilder-complinks') this.showFound(news.components as never);
    // The other kinds of news are finished here. Only the start of a tool goes on, to set the
    // label that shows while it works.
    if (name !== 'conceptbuilder-tool-start') return;
    conversation.toolLabel = String(news.label);
    this.redraw();
  }

  /** Places on the board that an answer is about. */
  showFound(components: Parameters<Messages['showFound']>[0]): void {
    this.messages.showFound(components);
  }

  /** A turn has ended, here or with somebody else. */
  finish({ sessionID, reqid, fulldata }: HeardOf<'conceptbuilder-done'>): void {
    const { sharedMemory, messages, functions, answer, error } = fulldata;
    // Only the window that asked ends its turn here. Everyone else goes straight on to bringing in
    // the messages.
    if (reqid && sessionID === qz_main.rtc?.sessionID) {
      // The last two messages are the question and its answer.
      const [question, said] = messages.slice(-2);
      // Set before the conversation receives the end, because follow reads it when the turn
      // closes. It is needed only if functions are to be carried out, as only then is the final
      // answer made in this window.
      if (functions && question) this.carried = { id: question.id, sharedMemory };
      const data = functions ? { answer, functions } : { answer: said?.content };
      const isTaken = this.conversation.receive({ cmd: 'conceptbuilder-done', reqid, ...(error ? { error } : { data }) });
      // The user has stopped the turn while its answer was on the way.
      if (!isTaken && functions) this.report(stopped);
    }
    // Runs for all who show this memory, whoever asked, and comes last so that the turn of this
    // window has already received its own end.
    if (sharedMemory === this.persona?.sharedMemory) this.messages.bring(messages);
  }

  /** Ends the running turn, whatever of it has come. */
  stop(): void {
    this.conversation.stop();
  }

  /** Sends words as the user's own. */
  say(words: string): boolean {
    return !this.conversation.isBusy && this.ask(words);
  }

  /** Has the service go on with what the user has taken of a proposal. */
  confirm(chosen: readonly ChosenThing[]): void {
    // Has to be set before say, since context reads it while the question is put together. The
    // titles become the user's words: "Roadmap" and "Budget" are sent as "Roadmap, Budget".
    this.confirmed = chosen;
    this.say(chosen.map(({ title }) => title).join(', '));
  }

  /** What the next question is about was read before. */
  get isConfirming(): boolean {
    return this.confirmed !== undefined;
  }

  /** What the persona has made in the running turn. The first is what the answer leads to. */
  notePlaced(made: readonly QZ_Component[], titles: readonly string[] = []): void {
    const { persona, editor } = this;
    const placedOf = (component: QZ_Component, index: number) => ({
      cid: component.cid,
      type: component.NAME,
      label: _friendlyCompLabel(component, titles[index]),
    });
    // The first 20 are kept: with 18 noted and 5 more made, the last 3 are left out. Titles belong
    // to the components by position, and a component without one gets its label without it.
    this.placed = [...this.placed, ...made.map(placedOf)].slice(0, 20);
    const [first] = made;
    if (!persona || !first) return;
    if (editor.EDITOR) persona.noteGenerated(first.cid);
    const boardid = editor.projectObj?.id ?? '';
    const generation = { boardid, cid: first.cid, comptype: first.NAME, surface: 'conceptbuilder', mode: 'create' };
    qz_main.rtc?.socket?.emit('qz-ai-mindcove-gen', generation);
  }

  /** What is selected goes with the next question. */
  shareBoardSelection(): void {
    // The persona itself can be among the selected components and is left out, since a question is
    // not about the one who answers it.
    const selected = componentsIn(this.editor.selectedItems, { withGroupsAround: false }).filter(({ cid }) => cid !== this.persona?.cid);
    // Replaces what was shared before, also with nothing. Of 45 selected components the first 30
    // go along, and the notice gives the number that was kept.
    this.shared = selected.slice(0, mostShared);
    const { length: count } = this.shared;
    const told = `${count} component${count === 1 ? '' : 's'} shared with ${this.dockTitle}`;
    display_ActionIndicator(count > 0 ? told : 'Select components on the board first');
    this.redraw();
  }

  override resetMemorySession(): void {
    void this.persona?.resetMemory();
  }

  override askQuestion2X(words: string): void {
    this.send(words, this.view, this.dockComposer);
  }

  /** One that reads files follows no instructions that its user has not read: others can write them, and the answer stands on the board. */
  override _useLocalAgent(): boolean {
    // letRead and callService ask super instead, because they need to know whether the own agent
    // would answer if only the instructions had been agreed to.
    return super._useLocalAgent() && !this.mayMislead;
  }

  private get mayMislead(): boolean {
    const { hasWorkspace = false } = qz_main.agentBridgeController?.getAgentInfo() ?? {};
    // An agent without a workspace passes at once. With one, it depends on whether these very
    // instructions were read, so the result can change during a talk when the persona is edited.
    return hasWorkspace && this.persona !== undefined && !haveRead(instructionsOf(this.persona));
  }

  private async letRead(): Promise<void> {
    if (!this.persona || !super._useLocalAgent() || !this.mayMislead) return;
    const instructions = instructionsOf(this.persona);
    // The refusal is remembered by the text of the instructions. The same text is not asked about
    // again in this chat, but an edited one is.
    if (this.declined.has(instructions)) return;
    const isAllowed = await confirm(`Let your own agent answer as ${this.dockTitle}?`, {
      action: 'Let it answer',
      refusal: qz_main.FILEMODE ? 'Cancel' : 'Use Quazel AI',
      isUnasked: true,
      detail: `It can read files of this computer, and what it answers stands on the board. It would follow these instructions:\n\n${instructions}`,
    });
    if (isAllowed) noteRead(instructions);
    else this.declined.add(instructions);
  }

  /** The user's own agent hears first what the service remembers. */
  protected override async callService(data: object, calltype: string): Promise<string | undefined> {
    const { persona, conversation } = this;
    // A local file has no service to fall back on, so the explanation itself is returned as the
    // answer. Elsewhere the same case goes on to the service, because _useLocalAgent is then
    // false.
    if (qz_main.FILEMODE && calltype === 'getresponse' && super._useLocalAgent() && this.mayMislead) return notRead;
    if (!persona || calltype !== 'getresponse' || !this._useLocalAgent()) return super.callService(data, calltype);
    const query = Object(data).query as LocalTurn & { readonly recentPlacements: object };
    const { question, recentPlacements } = query;
    const { conceptBuilderId, memoryEnabled, memory } = persona;
    // Taken before the wait, so that the check after it concerns this turn, even if the
    // conversation has started another by then.
    const { signal } = conversation;
    // Marks the turn as local before the memory is fetched, so that follow can hand it to keep
    // when it ends.
    this.local = query;
    const known = { ...memory, question, memoryEnabled, conceptBuilderId, recentPlacements };
    const remembered = await qz_main.rtc?.conceptBuilderLocalMemory(known);
    if (signal.aborted) return undefined;
    // What the service remembers replaces the chat of the query. If nothing came back, the query
    // keeps the chat that it had.
    return super.callService({ query: { ...query, sessionid: '', ...(remembered && { chat: remembered }) } }, calltype);
  }

  protected override async askService(data: object, calltype: string): Promise<string | undefined> {
    const { persona } = this;
    const { rtc } = qz_main;
    if (!persona || !rtc) return 'There is no connection to the service.';
    // A question that reaches the service is remembered there. With local still set, follow would
    // have the same turn stored a second time.
    this.local = undefined;
    if (calltype === 'getresponse') return rtc.conceptBuilderCall({ cid: persona.cid, ...Object(data).query }, 'chat');
    if (calltype === 'cancelrequest') return rtc.conceptBuilderCall({ cid: persona.cid }, calltype);
    return super.askService(data, calltype);
  }

  protected override viewOptions(): ViewOptions {
    // This already runs while boardView is being built, before any persona is known. What depends
    // on the state is therefore given as functions, which look it up when they are called.
    return {
      ...super.viewOptions(),
      mark: 'Rozuduv Edidori',
      greeting: () => this.welcome(),
      stop: () => this.stop(),
      canAsk: () => this.canAsk,
      author: (question) => this.messages.author(question),
      beneath: (answer) => this.messages.beneath(answer),
      hasMore: () => this.dockComposer.hasFile,
    };
  }

  protected override get prompt(): string {
    // Not a text but the cid of the persona, under which its connected apps are looked up in
    // appPill and openConnections.
    return this.persona?.cid ?? '';
  }

  /** The persona's description, which goes like a skill with each question and with what it makes. */
  protected override get skillOfTurn(): Skill | null {
    const { persona } = this;
    if (!persona) return null;
    const { characterName: name, conceptBuilderId: id } = persona;
    // The talk gets the full instructions. For what is made in the turn, context puts the plain
    // systemPrompt in their place.
    return { id, name, systemPrompt: instructionsOf(persona), placeholderText: '', outputType: '', skillType: 'read' } as Skill;
  }

  protected override get selectedComponents(): QZ_Component[] {
    // A component can be removed between sharing and asking; one that is on no page any more is
    // left out.
    return this.shared.filter(({ onPage }) => onPage);
  }

  protected override get target() {
    return changeTarget(this.selectedComponents);
  }

  protected override async context(words: string): Promise<Context> {
    // Comes first, because the user's decision settles who answers, and both isLeftToService below
    // and callService depend on it.
    await this.letRead();
    const { persona, conversation, confirmed } = this;
    const ids = conversation.chatCollection.slice(-2).map(({ id }) => id);
    // What was just accepted goes before what is still ticked in an open proposal. The latter is
    // sent along too, but without the mark that it was confirmed.
    const chosen = confirmed ?? this.messages.chosen;
    // Read before placed is emptied in the next step; otherwise components of the last turn that
    // the service has not yet told of would be missing.
    const recentPlacements = this._buildRecentPlacementsPayload();
    this.placed = [];
    // The confirmation has to last while the fields are gathered, as isConfirming reads it. It is
    // dropped even if that fails, so a later question does not count as consent.
    const fields = await super.context(words).finally(() => {
      this.confirmed = undefined;
    });
    // Emptied only after the fields are gathered, since selectedComponents and target draw on it.
    // The selection thus goes with one question only.
    this.shared = [];
    // What it makes is made with its own models too, not with Veka's.
    const models = persona?.models ?? {};
    // True if the user has an agent of their own that would answer but has not been allowed to
    // follow these instructions.
    const isLeftToService = super._useLocalAgent() && this.mayMislead;
    this.askedBrand = { ...this.askedBrand, ...models, ...(isLeftToService && { isLeftToService }) };
    // What a persona makes must not speak of the persona itself.
    if (this.askedSkill) this.askedSkill = { ...this.askedSkill, systemPrompt: persona?.systemPrompt ?? '' };
    const { conceptBuilderId, memoryEnabled, sharedMemory } = persona ?? {};
    const memoryConfig = { memoryEnabled, sharedMemory };
    const taken = { ...(chosen && { chosen }), ...(confirmed && { confirms: true }) };
    return { ...fields, ...models, ...taken, ids, conceptBuilderId, memoryConfig, recentPlacements };
  }

  /** What the persona has made, is still there, and can be changed by it. */
  _buildRecentPlacementsPayload(): Context {
    // Joins the last generated component, those that the service has told of and those of this
    // turn; the set removes cids that occur twice. Empty ones and those no longer found are
    // dropped in the next step.
    const cids = new Set([this.persona?.lastGeneratedCid ?? '', ...[...this.messages.placed, ...this.placed].map(({ cid }) => cid)]);
    const components = [...cids].flatMap((cid) => (cid && this.editor.getComponentByCId(cid)) || []);
    const placementOf = ({ eid: componentId, NAME: componentType, kindTitle: componentLabel = componentType }: QZ_Component) => ({
      componentId,
      componentType,
      componentLabel,
    });
    // The key is the cid while componentId holds the eid, so the two must not be mixed up by
    // whoever reads the result.
    return Object.fromEntries(components.filter(({ MODIFYAI }) => MODIFYAI).map((component) => [component.cid, placementOf(component)]));
  }

  protected override async loadActions(): Promise<QZ_QuazelActionController> {
    const { PersonaActions } = await import('./PersonaActions.ts');
    return new PersonaActions(this) as unknown as QZ_QuazelActionController;
  }

  protected override follow(news?: 'first words' | 'words' | 'end'): void {
    super.follow(news);
    const { boardView: view, conversation } = this;
    // Holds for "first words" and "words" alike. The latter then stops, so that a growing answer
    // does not redraw the whole view with each piece.
    if (news?.endsWith('words')) view.showWords();
    if (news === 'words') return;
    view.renderNow();
    if (news !== 'end') {
      view.following.toEnd();
      return;
    }
    const { lastXResponse: answer } = conversation;
    // While an answer runs, the view follows its end. Once it is complete the view goes to its
    // beginning, so that a long answer can be read from the start.
    view.following.toStartOf(answer && view.elementOf(answer));
    const said = conversation.answer || answer?.message;
    // A turn that ended without any words is reported as stopped. Both report and keep clear their
    // field before they send, so each turn is told only once.
    if (this.carried) this.report(said ?? stopped);
    if (this.local) this.keep(this.local, said ?? '');
  }

  protected override headTools(): unknown {
    const { persona } = this;
    if (!persona || !this.canAsk) return nothing;
    const models = async ({ currentTarget }: Event) => {
      // Has to be read before the await: the browser sets currentTarget back to null once the
      // event has been handled.
      const button = currentTarget as HTMLElement;
      const offered = await qz_main.rtc?.offeredModels().catch(() => undefined);
      // Searches modelFields backwards, from the field that the menu hands over to the name of the
      // property that the persona stores.
      const propOf = (field: string) => Object.entries(modelFields).find(([, each]) => each === field)?.[0] ?? '';
      if (offered)
        openMenu(
          button,
          modelItems(offered, persona.models, (field, id) => persona.setModelFromChrome(propOf(field), id)),
        );
    };
    const more = ({ currentTarget }: Event) =>
      openMenu(currentTarget as HTMLElement, [
        !persona.keep && { label: 'Show on the board', icon: 'focus-2', run: () => this.showOnBoard(persona) },
        ...(persona.canEdit
          ? ([
              { label: 'Settings', icon: 'settings', run: () => void persona.showConfigDialog() },
              { label: 'Reset memory', icon: 'refresh', run: () => this.resetMemorySession() },
            ] as const)
          : []),
      ]);
    return [
      persona.showModelSelect && persona.canEdit ? toolButton('Model Settings', 'adjustments-horizontal', models) : nothing,
      soundToggle(),
      toolButton('More', 'dots', more),
    ];
  }

  /** Shows the persona on the board, where it may stand on another page. */
  private async showOnBoard(persona: QZ_AIConceptBuilder_ID): Promise<void> {
    const { editor } = this;
    // Waits for the page to change. If another page still shows afterwards, the next step does not
    // fly to a component that is not there.
    if (persona.onPage) await editor.viewPage(persona.onPage);
    if (persona.onPage === editor.page) editor.flyToComp(persona);
  }

  protected override composerTools(): unknown {
    return this.dockComposer.tools();
  }

  protected override attached(): unknown {
    return [this.sharedChip(), this.appPill, this.dockComposer.attached];
  }

  protected override overComposer(): unknown {
    const { totalCredits = 0, availableCredits = 0 } = qz_main.rtc?.aiCredits ?? {};
    // Without a monthly amount, or before it is known, there is nothing to count and the line is
    // left out.
    if (totalCredits <= 0) return nothing;
    const left = `${availableCredits} of ${totalCredits} AI credits remaining for this month`;
    return html`<p class="persona-credits" title=${left}>${availableCredits} / ${totalCredits} credits available - this month</p>`;
  }

  private get appPill(): unknown {
    return qz_main.aiConnectorsController?.pill(this.prompt, () => this.focus());
  }

  protected override openConnections(connectors: AIConnectors): void {
    const onInjectPrompt = (prompt: string) => this.takeSuggestion(prompt);
    connectors.openFor({ id: this.prompt, onApply: () => this.showHint(), onInjectPrompt });
  }

  override showHint(): void {
    this.boardView.box.hint = this.usualHint;
    super.showHint();
  }

  override takeSuggestion(prompt: string): void {
    super.takeSuggestion(prompt, this.isOpen ? this.view : this.boardView);
  }

  private sharedChip(): unknown {
    const { length: count } = this.shared;
    if (count === 0) return nothing;
    const drop = () => {
      this.shared = [];
      this.redraw();
    };
    return html`<span class="qz-tag assistant-attached">${icon('focus-2')}${count} selected
      <button class="qz-tool is-small" aria-label="Remove what is selected" @click=${drop}>${icon('x')}</button>
    </span>`;
  }

  /** Sends a message with its file. What cannot be sent stays in the field. */
  private send(words: string, { box }: ConversationView, composer: Composer): void {
    // Comes before anything is changed, so a message that is too long stays in its field together
    // with its file.
    if (words.length > longestQuestion) {
      display_ActionIndicator(`A message can have up to ${longestQuestion} characters.`);
      return;
    }
    const { attachment } = composer;
    this.attachment = attachment;
    // A file can be sent without words; its name, such as "plan.pdf", then stands as the question.
    // Field and file are cleared only if the question was accepted.
    if (this.ask(words || (attachment?.name ?? ''))) {
      box.text = '';
      composer.clear();
    }
    this.redraw();
  }

  private loadOlder(): void {
    const { persona, hasOlder, messages } = this;
    if (!persona || !hasOlder || messages.firstTurn === undefined) return;
    // The earliest turn that shows marks the border: with turns 14 to 20 on screen, those before
    // 14 are asked for.
    const { firstTurn: before } = messages;
    this.hasOlder = false;
    // What is read keeps its place while more comes above it, but at the very top.
    for (const { list } of [this.view, this.boardView]) list.scrollTop ||= 1;
    messages.showLoading(true);
    // Only a refusal is handled here, by taking the loading line away and allowing another try.
    // Messages that were granted come through onSessionLoaded, which does both itself.
    void qz_main.rtc?.conceptBuilderCall({ ...persona.memory, before }, 'history').then((refusal) => {
      if (!refusal) return;
      this.hasOlder = true;
      messages.showLoading(false);
    });
  }

  /** Tells the service what came of an answer here, which the others read. */
  private report(content: string): void {
    const { carried, persona, placed } = this;
    this.carried = undefined;
    // carried brings its own sharedMemory, so the result reaches the memory in which the question
    // was asked, even if the persona has been switched since.
    if (carried && persona) void qz_main.rtc?.conceptBuilderCall({ cid: persona.cid, ...carried, content, placed }, 'placed');
  }

  /** What the user's own agent has said belongs to the memory too. */
  private keep({ ids, question, userPrompt = question }: LocalTurn, content: string): void {
    const { persona, placed, conversation } = this;
    this.local = undefined;
    const said = { ids, question: userPrompt, content, placed, isProblem: conversation.hasFailed };
    // A bare "timeout" would tell the user little, so it is replaced by a sentence. Other errors
    // are shown as they are.
    const tell = (error: Error) => tellProblem(error.message === 'timeout' ? new Error('The service did not answer.') : error);
    if (persona) void qz_main.rtc?.conceptBuilderFormatLocal({ ...persona.memory, ...said }).catch(tell);
  }

  private welcome(): unknown {
    const { persona } = this;
    if (!persona) return nothing;
    const { characterName, characterBio, starters } = persona;
    // A starter is sent as the user's own question at a click. The buttons show only to those who
    // can ask.
    const starter = (question: string) => html`<button class="qz-btn" @click=${() => this.say(question)}>${question}</button>`;
    return html`<div class="persona-welcome">
      ${personaAvatar(persona, 56)}<h2 class="qz-heading">${characterName}</h2>
      <p class="qz-quiet">${characterBio}</p>
      ${this.canAsk ? html`<div class="hands-choices">${starters.map(starter)}</div>` : nothing}
    </div>`;
  }
}
