import { focusedElement, isTextField } from '#common/utils/focus.ts';
import type { Point } from '#common/utils/geometry.ts';
import type { Doing, PilotAction, SeenThing } from '#contract/ai/autopilot.ts';
import type { BoardController } from '../../canvas/BoardController.ts';
import type { AutopilotController } from './AutopilotController.ts';
import { Actuator } from './acting/Actuator.ts';
import { Watch } from './acting/Watch.ts';
import { actionLabel, reasonToAsk, runAllowKey, type Worked } from './consent.ts';
import type { Leaving } from './LeaveGuard.ts';
import { OwnSteps } from './OwnSteps.ts';
import { clean, controlLabel } from './perception/naming.ts';
import { closest } from './perception/telling.ts';
import { RunChat } from './RunChat.ts';

/** How many steps a run may take, and how many of them may fail one after the other. */
const mostSteps = 40;
const mostErrors = 3;
/** How many steps from the end of its log the service is told. */
const toldSteps = 12;

/** A component that a step has changed or taken away. */
interface Touched {
  readonly name: string;
  isThere(): boolean;
}

/** A run of the autopilot towards one goal: it looks, has the next step decided, takes it, and tells the outcome. */
export class Run {
  readonly id = `ap${Date.now().toString(36)}${Math.random().toString(36).slice(2, 7)}`;
  readonly startedAt = performance.now();
  readonly projectId: string | undefined;
  readonly own = new OwnSteps();
  readonly chat: RunChat;
  readonly end = new AbortController();
  /** What was done, and what has come of it. */
  readonly actionLog: string[] = [];
  step = 0;
  done = false;
  stopped = false;
  /** The user's words in the chat are for it, unless they have taken the autopilot off the composer meanwhile. */
  hears = true;
  /** The step that would have led out of the project. */
  leaving: (Leaving & { readonly label: string }) | undefined;
  /** Watches the step that is being taken. */
  watch: Watch | undefined;
  /** A drag that the user's own press ends. */
  private held: AbortController | undefined;
  private readonly allowed = new Set<string>();
  private readonly actuator: Actuator;
  private errors = 0;
  private lastElement: Element | null = null;
  private wasAllowed = false;
  /** The user was last seen in the chat. */
  private isInChat = false;
  private readonly touched = new Map<string, Touched>();
  private lastRef = '';
  /** How all stood before the step. */
  private seen: ReadonlySet<string> = new Set();
  /** What it has looked for is listed among the first. */
  private sought = '';
  /** All that the user has said meanwhile. */
  private notes = '';
  private label = '';
  private stopDeciding = () => {};

  constructor(
    private readonly pilot: AutopilotController,
    private readonly editor: BoardController,
    readonly goal: string,
    readonly focusText: string,
    readonly focusPt: Point | undefined,
  ) {
    this.projectId = editor.projectObj?.id;
    this.chat = new RunChat(pilot.chat.conversation, () => pilot.stop());
    this.actuator = new Actuator(editor, pilot.perception, pilot.cursor, pilot.files);
  }

  /** Works until the run is done, stopped, or has failed. */
  async loop(): Promise<void> {
    try {
      while (!this.done) await (this.leaving ? this.pilot.offerTakeover(this) : this.next());
    } catch (error) {
      if (this.done) return;
      console.error('[autopilot]', error);
      this.pilot.finish(false, 'Something went wrong here. Everything done so far stays on the board.');
    }
  }

  /** The user has pressed or typed on the page. */
  userCame(): void {
    this.watch?.userCame();
    this.isInChat = false;
    this.held?.abort();
  }

  /** Some ways out are only taken while the next step is being decided, which then has no place any more. */
  leave(leaving: Leaving): void {
    this.leaving ??= { ...leaving, label: this.label };
    this.stopDeciding();
  }

  private async next(): Promise<void> {
    const { pilot, end } = this;
    this.tell('Looking');
    await pilot.userRests(end.signal);
    const action = this.leaving ? undefined : await this.decide();
    if (!action || this.done) return;
    if (action.do === 'done') return pilot.finish(true, this.reached);
    if (action.do === 'give_up') return pilot.finish(false, action.summary);
    if (action.do === 'generate') return pilot.handOff(action.prompt);
    if (action.do === 'ask') return this.ask(action);
    if (this.step >= mostSteps) return pilot.finish(false, `I have taken ${mostSteps} steps without reaching the goal.`);
    if (await this.isAllowed(action)) await this.take(action);
  }

  /** What has become of the board. A model would also tell what it only wanted to do. */
  private get reached(): string {
    const touched = [...this.touched.values()];
    if (touched.length === 0) return 'Done. The board itself has not changed.';
    const changed = touched.filter(({ isThere }) => isThere());
    const gone = touched.filter((one) => !changed.includes(one));
    return ['Done.', sentence(changed, 'has changed', 'have changed'), sentence(gone, 'is gone', 'are gone')].filter(Boolean).join(' ');
  }

  private tell(status: string): void {
    this.chat.tell(status);
    this.pilot.cursor.tell(status, true);
  }

  /** Asks the service for the next step. What the user has said meanwhile changes it. */
  private async decide(): Promise<PilotAction | undefined> {
    const { pilot } = this;
    this.notes = [this.notes, pilot.takeNote()].filter(Boolean).join('\n');
    const seen = this.look();
    this.seen = new Set(seen.map(standing));
    // What has led nowhere twice is not tried once more.
    const [last, before] = this.actionLog.slice(-2).reverse();
    const things = last && last === before ? seen.filter(({ ref }) => ref !== this.lastRef) : seen;
    this.tell('Thinking');
    const stopped = new Promise<undefined>((resolve) => {
      this.stopDeciding = () => resolve(undefined);
    });
    const decided = qz_main.rtc?.autopilotCall({
      op: 'next',
      runId: this.id,
      goal: this.goal,
      focus: this.focusText,
      done: this.actionLog.slice(-toldSteps),
      note: this.notes,
      files: [...pilot.files.keys()],
      earlier: pilot.memory.map(({ goal, ok, summary }) => `${goal}: ${ok ? summary : `not reached. ${summary}`}`),
      things: things.slice(0, 400),
      ...pilot.chosenModel,
    });
    const reply = await Promise.race([decided, stopped]);
    if (this.done || this.leaving || pilot.hasNote) return undefined;
    if (reply?.ok) return reply.action;
    pilot.finish(false, reply?.error ?? 'Not connected to the Quazel server.');
    return undefined;
  }

  private look(): SeenThing[] {
    return this.pilot.perception.snapshot(`${this.goal} ${this.notes} ${this.sought}`, this.lastElement);
  }

  /** What shows now, or stands otherwise than before. */
  private get news(): string {
    const news = this.look()
      .map(standing)
      .filter((thing) => !this.seen.has(thing));
    return news.length > 0 ? `now there is ${news.slice(0, 3).join(' and ')}` : 'nothing has changed';
  }

  private async ask({ question, options }: Doing<'ask'>): Promise<void> {
    const answer = await this.pilot.askUser({ question, options });
    this.log(`Asked "${question}": the user has said "${answer}"`);
  }

  /** What must not happen unasked is shown to the user first. */
  private async isAllowed(action: PilotAction): Promise<boolean> {
    const { pilot, allowed } = this;
    const name = actionLabel(action, (ref) => pilot.perception.nameFor(ref));
    const worked = this.workedBy(action);
    // What the window asks because of a step that the user has just allowed is answered with that.
    const isAnswered = worked?.isAnswer && this.wasAllowed;
    this.wasAllowed = false;
    const isIdle = action.do === 'key' && this.actuator.removesNothing(action.keys);
    const question = isAnswered || isIdle ? '' : reasonToAsk(action, worked);
    const key = runAllowKey(action, name);
    if (!question || (key && allowed.has(key))) return true;
    this.point(action);
    const answer = await pilot.confirmUser(question, name, { yes: 'Allow', no: 'Skip', ...(key && { forRun: 'Allow for this run' }) });
    if (answer === 'run' && key) allowed.add(key);
    this.wasAllowed = answer !== false;
    if (!answer) this.log(`${name}: the user did not allow that`);
    return answer !== false && !this.done;
  }

  /** Shows what the question is about. */
  private point(action: PilotAction): void {
    const found = 'ref' in action ? this.pilot.perception.resolve(action.ref) : null;
    if (found?.el) this.pilot.cursor.show(this.actuator.pointOn(found.el));
  }

  private async take(action: PilotAction): Promise<void> {
    const { pilot, editor, end } = this;
    this.label = actionLabel(action, (ref) => pilot.perception.nameFor(ref));
    const { page } = editor;
    const worked = this.workedBy(action);
    const where = worked && !['page', 'menu'].includes(worked.region) ? ` in ${worked.region}` : '';
    await pilot.userRests(end.signal);
    if (this.leaving) return;
    const ended = this.chat.step(this.label);
    this.chat.tell('Working');
    pilot.cursor.tell(this.label, true);
    const watch = new Watch(page, () => ({
      selection: pilot.perception.describeSelection().replace('the selected objects: ', ''),
      keys: this.actuator.keyTarget(),
    }));
    this.watch = watch;
    this.held = new AbortController();
    const { card, view } = pilot.chat;
    this.isInChat ||= card.contains(document.activeElement);
    pilot.beginToAct();
    let [ok, said, outcome] = [true, '', ''];
    try {
      said = await this.actuator.perform(action, AbortSignal.any([end.signal, this.held.signal]));
      await watch.settle(end.signal);
    } catch (error) {
      ok = false;
      said = this.held.signal.aborted ? 'the user has taken over the pointer' : (error as Error).message;
    } finally {
      pilot.endActing();
      // What the user goes on writing to us must not become keys of the board.
      if (this.isInChat && !isTextField(focusedElement())) view.box.focus();
      watch.end();
      for (const component of watch.touched)
        this.touched.set(component.cid, { name: pilot.perception.nameOf(component), isThere: () => watch.holds(component) });
      outcome = ok ? watch.outcome((component) => pilot.perception.nameOf(component)) || this.news : watch.notice;
      if (page) this.own.add(page, watch.recorded);
      this.watch = this.held = undefined;
    }
    if (this.done) return;
    this.step++;
    if (action.do === 'find') this.sought = action.text;
    outcome = [said, outcome].filter(Boolean).join('; ');
    ended(ok, outcome);
    this.log(`${this.label}${where}: ${ok ? outcome : `failed, ${outcome}`}`);
    const found = 'ref' in action ? pilot.perception.resolve(action.ref) : null;
    this.lastElement = found?.el ?? null;
    this.lastRef = 'ref' in action ? action.ref : '';
    this.errors = ok ? 0 : this.errors + 1;
    if (this.leaving) return;
    if (this.errors >= mostErrors) pilot.finish(false, 'I cannot get any further here. Everything done so far stays on the board.');
    else if (this.isStuck()) pilot.finish(false, 'I am going round in circles here. Everything done so far stays on the board.');
  }

  /** The same step, with the same outcome, again and again. */
  private isStuck(): boolean {
    const last = this.actionLog.slice(-3);
    return last.length === 3 && new Set(last).size === 1;
  }

  private log(line: string): void {
    this.actionLog.push(clean(line, 300));
  }

  /** What a step works: its control, where something is dropped, or what has the keys. */
  private workedBy(action: PilotAction): Worked | undefined {
    const { perception } = this.pilot;
    const ref = 'ref' in action ? action.ref : action.do === 'drag' && typeof action.to === 'string' ? action.to : undefined;
    const el = ref ? perception.resolve(ref)?.el : action.do === 'key' ? this.actuator.keyTarget() : undefined;
    if (!el) return undefined;
    return {
      name: controlLabel(el).text,
      region: perception.regionOf(el),
      isOpener: (el.ariaHasPopup !== null && el.ariaHasPopup !== 'false') || el.ariaExpanded !== null,
      isAnswer: closest(el, '[role="alertdialog"]') !== null,
      isText:
        el.matches('input:not([type="button"], [type="submit"], [type="checkbox"], [type="radio"]), textarea, select') ||
        (el as HTMLElement).isContentEditable,
    };
  }
}

const standing = ({ name, says }: SeenThing) => `"${name}" ${says}`;

function sentence(touched: readonly Touched[], one: string, many: string): string {
  const names = touched.map(({ name }) => name);
  if (names.length === 0) return '';
  const listed = names.length > 3 ? `${names.slice(0, 2).join(', ')} and ${names.length - 2} more` : names.join(' and ');
  return `${listed} ${names.length === 1 ? one : many}.`;
}
