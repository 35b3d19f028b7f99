import { html, nothing, render } from 'lit';
import { icon } from '#common/icons.ts';
import { requireAI } from '#common/utils/ai.ts';
import { focusedElement } from '#common/utils/focus.ts';
import type { Point } from '#common/utils/geometry.ts';
import { inNextFrame } from '#common/utils/next-frame.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { floatingParent } from '#common/widgets/dialog.ts';
import type { ScreenPoint } from '#stage/run-gesture.ts';
import type { BoardController } from '../../canvas/BoardController.ts';
import { sleep } from './acting/sleep.ts';
import { askCard, type Confirmation, confirmCard, type StepConsent, type Summary, summaryCard, WaitingQuestion } from './cards.ts';
import { GoalBubble } from './GoalBubble.ts';
import { guardProject } from './LeaveGuard.ts';
import { Perception } from './perception/Perception.ts';
import { isIgnored } from './perception/telling.ts';
import { Run } from './Run.ts';
import { SecondCursor } from './SecondCursor.ts';

const PLACEHOLDER = 'What shall Veka do for you here?';
/** How long the offer to take over stands, in milliseconds. */
const TAKEOVER_WAIT = 60_000;
/** How long the user must have been still before the autopilot goes on, and how long after writing in the chat, in milliseconds. */
const restTime = 700;
const writingTime = 2500;

interface Remembered {
  readonly goal: string;
  readonly ok: boolean;
  readonly summary: string;
  readonly actions: readonly string[];
}

/** Lets the assistant work the window's own controls for the user, who sees each step and can stop it. */
export class AutopilotController {
  /** What is written in the chat goes to the autopilot. */
  armed = false;
  /** The run under way, or the last one. */
  run: Run | null = null;
  memory: readonly Remembered[] = [];
  /** What the user has given along for a goal, by name. */
  readonly files = new Map<string, File>();
  readonly perception: Perception;
  readonly cursor = new SecondCursor(() => this.stop());
  private pendingNote = '';
  private pointer: ScreenPoint | undefined;
  private waiting: { readonly kind: 'ask' | 'confirm'; readonly give: (answer?: string) => void } | undefined;
  private bubble: GoalBubble | undefined;
  private isActing = false;
  private actAt = 0;
  private userAt = 0;
  private typedAt = 0;
  private isHolding = false;

  constructor(readonly editor: BoardController) {
    const { lifetime: signal, canvas } = editor;
    this.perception = new Perception(editor);
    const move = (event: PointerEvent) => {
      if (event.isTrusted) this.pointer = event;
    };
    canvas.holder.addEventListener('pointermove', move, { signal, passive: true });
    const options = { signal, capture: true };
    for (const type of ['pointerdown', 'keydown'] as const) addEventListener(type, (event) => this.userInput(event), options);
    const release = ({ isTrusted }: Event) => {
      if (isTrusted) this.isHolding = false;
    };
    for (const type of ['pointerup', 'pointercancel'] as const) {
      addEventListener(type, release, options);
    }
    addEventListener('pagehide', () => this.run && this.busy() && this.tellEnd(this.run), { signal });
  }

  /** The chat in which the user talks with it. */
  get chat() {
    return qz_main.hvoController as NonNullable<QZ_Main['hvoController']>;
  }

  available(): boolean {
    return Boolean(qz_main.rtc) && !qz_main.RENDER;
  }

  busy(): boolean {
    return this.run !== null && !this.run.done;
  }

  /** Whether the autopilot does something on the page at this moment. */
  acting(): boolean {
    return this.isActing;
  }

  arm(): void {
    if (!this.available()) return;
    const { chat } = this;
    // A menu that the user has opened while this was loading would close with the focus.
    const isInMenu = chat.isOpen && focusedElement()?.closest('[popover]');
    if (!isInMenu) chat.openChat();
    if (this.armed) return;
    // One of them has the composer at a time.
    if (chat.activeSkill) chat.applySkill(null);
    if (qz_main.brandKitController?.vekaKit) qz_main.brandKitController.removeFromVeka();
    qz_main.aiConnectorsController?.clear();
    this.armed = true;
    chat.view.box.hint = PLACEHOLDER;
    chat.view.renderNow();
    if (!isInMenu) chat.view.box.focus();
  }

  /** A run under way goes on. */
  disarm(): void {
    if (!this.armed) return;
    this.armed = false;
    if (this.run) this.run.hears = false;
    this.bubble?.close();
    this.chat.showHint();
  }

  /** What is written in the chat is for the autopilot: a goal, or a remark for the run under way. */
  get takesSends(): boolean {
    return this.armed || (this.busy() && this.run?.hears === true);
  }

  /** True when the autopilot takes what stands in the composer. What cannot be begun stays there. */
  takeSend(): boolean {
    if (!this.takesSends) return false;
    const { chat } = this;
    const { box } = chat.view;
    const words = box.text.trim();
    if (!this.busy() && !this.canStart()) return true;
    const { file } = chat.attachment ?? {};
    if (file) {
      this.files.set(file.name, file);
      chat.attachment = null;
    }
    if (words) {
      box.text = '';
      this.submit(words);
    }
    chat.view.renderNow();
    return true;
  }

  /** Begins with a goal, or says something to the run under way. */
  submit(text: string, focusPt?: Point): void {
    const words = text.trim();
    if (!words) return;
    if (!this.busy()) {
      this.start(words, focusPt);
      return;
    }
    this.chat.conversation.addUser(words);
    if (this.waiting?.kind === 'ask') this.waiting.give(words);
    else {
      const place = focusPt ? ` (at ${this.perception.describeFocus(focusPt)})` : '';
      this.pendingNote = [this.pendingNote, words + place].filter(Boolean).join('\n');
    }
    this.run?.chat.tell('Looking');
  }

  get hasNote(): boolean {
    return this.pendingNote !== '';
  }

  takeNote(): string {
    const { pendingNote } = this;
    this.pendingNote = '';
    return pendingNote;
  }

  private canStart(): boolean {
    if (!requireAI()) return false;
    if (qz_main.rtc?.socket?.connected) return true;
    display_ActionIndicator('Not connected to the Quazel server.');
    return false;
  }

  start(goal: string, focusPt?: Point): void {
    if (!this.canStart()) return;
    const { perception, chat, cursor, pointer } = this;
    const focusText = focusPt ? perception.describeFocus(focusPt) : perception.describeSelection();
    perception.resetRefs();
    const run = new Run(this, this.editor, goal, focusText, focusPt);
    this.run = run;
    this.actAt = performance.now();
    guardProject(
      () => this.userDriving(),
      (leaving) => run.leave(leaving),
      run.end.signal,
    );
    chat.card.dataset.qzAutopilotIgnore = '';
    const place = focusPt && focusText.replace(/^board point \([^)]*\)/, '').trim();
    const where = place?.replace(/^near: /, 'near ').replace(/^, empty area$/, 'at an empty spot');
    chat.conversation.addUser(where ? `${goal} (${where})` : goal);
    run.chat.tell('Looking');
    cursor.tell('Looking', true);
    cursor.show(pointer && { x: pointer.clientX + 24, y: pointer.clientY + 24 });
    // The controller of cursors may not have loaded yet: it does so when the user's own pointer is first shown to somebody.
    if (qz_main.rtc?.isShared) void this.editor.use('cursorController').then(() => this.busy() && cursor.broadcast());
    void run.loop();
  }

  stop(): void {
    const { run } = this;
    if (!run || !this.busy()) return;
    run.stopped = true;
    this.chat.conversation.cancelCurrentRequest();
    this.finish(false, 'Stopped. Everything done so far stays on the board.');
    this.waiting?.give();
  }

  /** The only way out of a run. */
  finish(ok: boolean, summary: string): void {
    const { run, cursor, chat } = this;
    if (!run || run.done) return;
    run.done = true;
    run.end.abort(new DOMException('The run has ended', 'AbortError'));
    delete chat.card.dataset.qzAutopilotIgnore;
    this.bubble?.close();
    cursor.tell(ok ? 'Done' : 'Stopped', false);
    setTimeout(() => this.busy() || cursor.hide(), 2500);
    this.tellEnd(run);
    run.chat.end(ok);
    const told: Summary = {
      ok,
      summary,
      steps: run.step,
      undoCount: run.own.group(),
      undone: false,
      secs: Math.round((performance.now() - run.startedAt) / 1000),
    };
    const undo = () => {
      run.own.undo();
      told.undone = true;
      chat.view.redraw();
    };
    run.chat.put(() => summaryCard(told, undo));
    this.memory = [...this.memory, { goal: run.goal, ok, summary, actions: run.actionLog.slice(-5) }].slice(-5);
    this.files.clear();
    this.pendingNote = '';
  }

  /** Answers what the user says; "(no answer)" when the run is stopped. */
  async askUser({ question, options }: { readonly question: string; readonly options: readonly string[] }): Promise<string> {
    const waiting = new WaitingQuestion<string>(() => this.chat.view.redraw());
    const answer = await this.waitFor('ask', waiting, () => askCard(waiting, question, options));
    return answer || '(no answer)';
  }

  /** True for this once, "run" for all alike in this run, false where the user does not want it. */
  async confirmUser(question: string, action: string, buttons: Pick<Confirmation, 'yes' | 'no' | 'forRun'>): Promise<boolean | 'run'> {
    const chip = Object.assign(document.createElement('div'), { className: 'qz-popover autopilot-chip', popover: 'manual' });
    chip.dataset.qzAutopilotIgnore = '';
    const waiting = new WaitingQuestion<StepConsent>(() => this.chat.view.redraw());
    const draw = () => confirmCard(waiting, { question, action, ...buttons });
    render(draw(), chip);
    floatingParent().append(chip);
    chip.showPopover();
    const { x, y } = this.cursor.pos ?? { x: innerWidth / 2, y: innerHeight / 2 };
    const within = (value: number, most: number) => Math.max(12, Math.min(value, most));
    Object.assign(chip.style, { left: `${within(x + 18, innerWidth - 300)}px`, top: `${within(y + 26, innerHeight - 140)}px` });
    const answer = await this.waitFor('confirm', waiting, draw);
    chip.remove();
    return answer === 'run' ? 'run' : answer === 'once';
  }

  /** The key that writes at the pointer, while the autopilot is armed: false leaves it to others. */
  openAtPointer(): boolean {
    const { pointer, editor } = this;
    if (!this.armed || !pointer) return false;
    const { left, top, right, bottom } = editor.canvas.holder.getBoundingClientRect();
    const { clientX: x, clientY: y } = pointer;
    if (x < left || x > right || y < top || y > bottom) return false;
    this.openBubble({ x, y });
    return true;
  }

  /** Asks for a goal at a place of the window. */
  openBubble(at: Point): void {
    this.bubble?.close();
    const place = this.perception.screenToBoard(at);
    const { length } = this.perception.near(place);
    const context = length === 0 ? 'Empty spot' : `${length} ${length === 1 ? 'object' : 'objects'} nearby`;
    const submit = (words: string) => {
      this.chat.openChat();
      this.submit(words, place);
    };
    this.bubble = new GoalBubble(at, { context, isBusy: this.busy(), submit });
  }

  /** Has the assistant make something new, which is not clicked together. */
  async handOff(prompt: string): Promise<void> {
    const { run, chat, editor } = this;
    if (!run) return;
    // The user may have asked something else meanwhile.
    while (chat.conversation.isBusy && !run.done) await sleep(200);
    if (run.done) return;
    if (run.focusPt) editor.centerOn(run.focusPt);
    this.finish(true, 'Handed to Veka.');
    chat.openAndSendMessage(prompt);
  }

  /** The way out of the project is the user's. */
  async offerTakeover(run: Run): Promise<void> {
    const { leaving } = run;
    if (!leaving) return;
    run.chat.tell('Waiting for you', false);
    this.cursor.tell('Waiting for you', false);
    const timer = setTimeout(() => this.waiting?.give(), TAKEOVER_WAIT);
    const place = leaving.newTab ? 'a new tab' : 'another page';
    const question = `${leaving.label} opens ${place}. Autopilot only works inside this project, so take over from here or it stops.`;
    const answer = await this.confirmUser('This leaves the project', question, { yes: 'Take over', no: 'Stop' });
    clearTimeout(timer);
    if (run.stopped || run.done) return;
    this.finish(false, answer ? `Handed over to you: ${leaving.label}.` : 'Stopped before leaving this project.');
    if (answer) leaving.go();
  }

  /** Waits until the user neither holds the pointer nor writes. */
  async userRests(signal: AbortSignal): Promise<void> {
    const isResting = () => {
      const now = performance.now();
      const isWriting = this.chat.view.box.text !== '' && now - this.typedAt < writingTime;
      return !this.isHolding && !isWriting && now - this.userAt > restTime;
    };
    while (!isResting()) await sleep(100, signal);
  }

  beginToAct(): void {
    this.isActing = true;
    this.actAt = performance.now();
  }

  endActing(): void {
    this.isActing = false;
  }

  get chosenModel(): { modeltype?: string } {
    const { modeltype } = this.chat.selectedModels;
    return modeltype ? { modeltype } : {};
  }

  /** The mark of the armed autopilot on the composer, with a button that removes it. */
  pill(): unknown {
    if (!this.armed) return nothing;
    return html`<span class="qz-tag assistant-attached" id="qzVekaAutopilotIndicator">
      ${icon('pointer')}<span class="qz-clip">Autopilot</span>
      <button class="qz-tool is-small qzVekaRecipePillRemove" aria-label="Remove autopilot" @click=${() => this.disarm()}>${icon('x')}</button>
    </span>`;
  }

  /** Offers to do, beside an answer, what that explains. */
  offerShowMe(goal: string, responseId: string): void {
    if (!this.available() || !goal || !this.chat.conversation.chatCollection.some(({ id }) => id === responseId)) return;
    let isUsed = false;
    const show = () => {
      if (this.busy() || !this.canStart()) return;
      isUsed = true;
      this.submit(goal);
    };
    const draw = () =>
      html`<button class="qz-btn autopilot-offer qzAutopilotShowMeBtn" ?disabled=${isUsed} @click=${show}>${icon('pointer')}Show me</button>`;
    this.chat.conversation.addCard(draw, responseId);
  }

  private async waitFor<Answer extends string>(
    kind: 'ask' | 'confirm',
    waiting: WaitingQuestion<Answer>,
    draw: () => unknown,
  ): Promise<Answer | undefined> {
    this.chat.openChat();
    this.run?.chat.tell('Waiting for you', false);
    this.cursor.tell('Waiting for you', false);
    this.run?.chat.put(draw);
    this.waiting = { kind, give: (answer) => waiting.give(answer as Answer | undefined) };
    if (kind === 'ask') inNextFrame(() => this.chat.card.querySelector<HTMLElement>('.qzAutopilotWaiting .qzAutopilotAskInput')?.focus());
    const answer = await waiting.answer;
    this.waiting = undefined;
    return answer;
  }

  private userInput(event: Event): void {
    if (!event.isTrusted) return;
    const [target] = event.composedPath();
    const now = performance.now();
    if (event.type === 'keydown') this.typedAt = now;
    if (target instanceof Element && isIgnored(target)) return;
    this.userAt = now;
    if (event.type === 'pointerdown') this.isHolding = true;
    this.run?.userCame();
  }

  /** The last to do something was the user. */
  private userDriving(): boolean {
    return this.userAt > this.actAt;
  }

  private tellEnd({ id }: Run): void {
    void qz_main.rtc?.autopilotCall({ op: 'end', runId: id });
  }
}

declare global {
  interface QZ_Main {
    autopilotController?: AutopilotController;
  }
}
