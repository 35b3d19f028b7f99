/*
 * Opens automations in the builder of the page, whether from a sentence, a template, a blank, a
 * kept record or work that was cut off, and passes on what the builder needs of the page. Each way
 * in prepares a copy and ends in begin, which drops a pending shaping, makes a new
 * AutomationBuilder and switches the page to it. The builder reaches back through the getters and
 * methods in the second half, which mostly hand over to the page. A counter keeps a late answer to
 * a sentence from replacing what the user has opened meanwhile.
 */
import { leaveWork, takeWork } from '#common/kept/typing.ts';
import { problemText } from '#common/problems.ts';
import { joinUnfinished } from '#common/unfinished.ts';
import { ownTimeZone } from '#common/utils/time-zone.ts';
import { notice } from '#common/widgets/notice.ts';
import type { AutomationDraft, KeptAutomation } from '#contract/automations/calls.ts';
import type { App } from '#contract/automations/catalogue.ts';
import { copyOfTemplate } from '#contract/automations/copies.ts';
import { longest, newMonthlyCap } from '#contract/automations/limits.ts';
import { defaultIn } from '#contract/automations/places.ts';
import type { Automation } from '#contract/automations/record.ts';
import { missingThenField } from '#contract/automations/saving.ts';
import type { Template } from '#contract/automations/templates.ts';
import { todosOf } from '#contract/automations/todo.ts';
import { type AutomationLink, automationHash } from '#editor/window/automation-links.ts';
import { automationCall } from '#subjects/automations/call.ts';
import { runAutomation } from '../automation-actions.ts';
import type { QZ_AutomationsController } from '../QZ_AutomationsController.ts';
import { type Around, Lists } from './Around.ts';
import { AutomationBuilder } from './AutomationBuilder.ts';
import { LocalAgent } from './LocalAgent.ts';

/** The name under which an automation is kept that was cut off when the application ended. */
const unsaved = 'automation';

/** The builder of the page, what opens it, and what it uses of the page. */
export class Building implements Around {
  /**
   * Replaced as a whole by begin. Nothing in this class sets it back to null, so closeOpen,
   * tellAddress and finish also look at page.view.
   */
  builder: AutomationBuilder | null = null;
  /** The sentence that a new automation begins with. */
  sentence = '';
  isShaping = false;
  problem = '';
  models: Around['models'] = [];
  readonly call = automationCall;
  readonly lists: Lists = new Lists(() => {
    this.builder?.follow();
    this.redraw();
  });
  /**
   * The number of the latest shaping. Both describe and forgetShaping raise it, so an answer that
   * belongs to an older number is dropped.
   */
  private shapings = 0;
  /** The user has said that the work may go. */
  isGivenUp = false;

  readonly bridge: LocalAgent;

  constructor(private readonly page: QZ_AutomationsController) {
    const hasWork = () => !this.isGivenUp && this.builder?.hasWork;
    const loss = () => (hasWork() ? 'Your automation is not saved.' : '');
    // The copy is put aside under the same name from which resume takes it.
    joinUnfinished({ loss, aside: () => leaveWork(unsaved, this.builder?.copy) }, page.editor.lifetime);
    this.bridge = new LocalAgent(page.editor, () => this.redraw());
  }

  // What opens it

  /** Has the AI make an automation of the sentence. A user who has gone on meanwhile is left alone. */
  async describe(): Promise<void> {
    const text = this.sentence.trim();
    if (!text || this.isShaping) return;
    const number = ++this.shapings;
    this.isShaping = true;
    this.problem = '';
    this.redraw();
    // Targets without a spaceid are left out, as the service can only be told of spaces by their
    // id.
    const spaces = this.targets.flatMap(({ spaceid, title }) => (spaceid ? [{ id: spaceid, title }] : []));
    try {
      const { draft, cannot } = await automationCall('draft', { text: text.slice(0, longest.sentence), spaces });
      if (number === this.shapings) {
        this.fromDraft(draft);
        if (cannot) notice(cannot, { time: 12_000 });
      }
    } catch (error) {
      if (number === this.shapings) this.problem = problemText(error);
    }
    // After a success this no longer holds: fromDraft went through begin, which raised the counter
    // and cleared isShaping itself. It matters after a failure. Without the comparison, an
    // outdated call would clear the flag of a newer one.
    if (number === this.shapings) this.isShaping = false;
    this.redraw();
  }

  /** What is being shaped comes too late. */
  forgetShaping(): void {
    this.shapings++;
    this.isShaping = false;
    this.problem = '';
  }

  /**
   * The place of a draft is either a space, named by its id, or a whole place with a mode, which
   * is used as it is. A space counts only if it is among the targets; otherwise defaultIn decides.
   */
  private fromDraft({ in: place, name, when, sourceApp, make, then }: AutomationDraft): void {
    const wanted = place && 'spaceid' in place ? place.spaceid : '';
    const target = this.targets.find(({ spaceid }) => spaceid && spaceid === wanted);
    const given = target ? { mode: 'new' as const, spaceid: target.spaceid, title: target.title } : defaultIn(this.targets);
    const goes = place && 'mode' in place ? place : given;
    // Cleared only here, so that the user's words are still there after a failed call.
    this.sentence = '';
    this.begin({ templateId: null, monthlyCap: newMonthlyCap, in: goes, name, when, sourceApp, make, then });
    this.askForStep();
  }

  fromTemplate(template: Template): void {
    this.begin(copyOfTemplate(template, this.targets));
    // The menu shows one part at a time, so the last step is opened only where the builder does
    // not ask for something to watch.
    if (!this.builder?.asksWatch(true)) this.askForStep();
  }

  private askForStep(): void {
    const { builder } = this;
    if (builder && missingThenField(builder.copy, this.catalogue)) builder.menu.openStep();
  }

  /** Goes on with what was cut off. False when there is nothing. */
  async resume(): Promise<boolean> {
    const copy = await takeWork<Automation>(unsaved);
    if (copy) this.begin(copy);
    return copy !== undefined;
  }

  startBlank(forBoard = false): void {
    const { board } = this;
    const place = forBoard && board ? { mode: 'board' as const, boardId: board.id, title: board.title } : null;
    const make = { type: null, title: '', prompt: '', source: '', filter: '', read: null };
    // Walking makes begin open the first part that is still to do, and the menu then goes on from
    // part to part until nothing is left.
    this.begin({ templateId: null, name: '', when: null, sourceApp: null, make, in: place, then: null, monthlyCap: newMonthlyCap }, true);
  }

  edit(record: KeptAutomation): void {
    const { runs: _, nextRun: __, timezone: ___, ...copy } = record;
    // The clone is deep, so changes in the builder do not reach nested parts of the record, such
    // as make.
    this.begin(structuredClone(copy));
  }

  /** Opens a paused one at the part that has to change. */
  mend(record: KeptAutomation): void {
    this.edit(record);
    this.builder?.mend();
  }

  private begin(copy: Automation, isWalking = false): void {
    this.forgetShaping();
    const { page } = this;
    page.followed.forget(copy.id);
    const builder = new AutomationBuilder(copy, this, isWalking);
    // Set before page.enter, because path, isAt and closeOpen read the builder from here.
    this.builder = builder;
    page.enter('builder');
    void this.loadModels();
    const [next] = todosOf(copy, this.catalogue);
    if (isWalking && next) builder.menu.open(next.part);
  }

  private async loadModels(): Promise<void> {
    // Without rtc, or when the call is rejected, the list of models is simply empty. An id "abc
    // PRO" gets the label "abc", while the id itself stays whole.
    const offered = await qz_main.rtc?.offeredModels().catch(() => undefined);
    this.models = (offered?.modeltype ?? []).map((id) => ({ id, label: id.replace(' PRO', '') }));
    this.redraw();
  }

  /** Escape closes the first thing that is open in the builder. */
  closeOpen(): boolean {
    const { builder } = this;
    // False tells the caller that nothing was closed here. An open list of models goes before the
    // menu, so two calls are needed when both are open.
    if (this.page.view !== 'builder' || !builder || !(builder.areModelsOpen || builder.menu.part)) return false;
    if (builder.areModelsOpen) builder.areModelsOpen = false;
    else builder.menu.close();
    this.redraw();
    return true;
  }

  get path(): string[] {
    const { id, templateId } = this.builder?.copy ?? {};
    // The id wins over the template: a saved copy with id "a" that came from template "t" gives
    // ["a"]. Without a builder the path is ["new"].
    if (id) return [id];
    return templateId ? ['template', templateId] : ['new'];
  }

  /** Whether an address leads to what is open here. */
  isAt({ id, history, template, view }: AutomationLink): boolean {
    const path = automationHash(this.path);
    if (!this.builder || history) return false;
    return automationHash(id ? [id] : template ? ['template', template] : view ? [view] : []) === path;
  }

  // What the builder uses

  connect(app: App, turnsOn: boolean): void {
    if (this.builder) this.page.apps.openFor(this.builder, app, turnsOn);
  }

  showApps(id?: string): void {
    this.page.apps.open(id);
  }

  get catalogue(): Around['catalogue'] {
    return this.page.catalogue;
  }

  get appCategories(): Around['appCategories'] {
    return this.page.list?.appCategories ?? [];
  }

  get targets(): Around['targets'] {
    return this.page.targets;
  }

  /** Nothing where the user may only look at it. */
  get board(): Around['board'] {
    return this.page.editor.EDITOR ? this.page.board : null;
  }

  get usage(): Around['usage'] {
    return this.page.list?.usage;
  }

  readonly timezone: string = ownTimeZone() || 'UTC';

  redraw(): void {
    this.page.redraw();
  }

  find(id: string): KeptAutomation | undefined {
    return this.page.find(id);
  }

  /** The service may have turned it off meanwhile. */
  followList(): void {
    const { builder } = this;
    const kept = builder?.copy.id ? this.find(builder.copy.id) : undefined;
    // Only active is taken over, so that unsaved changes stay. While the builder is busy, the list
    // may still hold the state from before its call.
    if (builder && kept && !builder.status.busy) builder.copy = { ...builder.copy, active: kept.active };
  }

  keep(automation: KeptAutomation): void {
    if (!this.page.apply(automation)) void this.page.reload(undefined, true);
  }

  tellAddress(): void {
    if (this.page.isShown && this.page.view === 'builder') this.page.tellAddress();
  }

  async run(automation: KeptAutomation): Promise<void> {
    // Held before the wait, so that a failure is told to the builder that started the run, even if
    // another one has been opened since. The note then leaves the page, as the builder shows it.
    const { builder, page } = this;
    await runAutomation(page, automation);
    const problem = page.notes.get(automation.id);
    if (!problem || !builder) return;
    page.notes.delete(automation.id);
    builder.tell(builder.failureOf(problem));
  }

  /** Shows the list with a new automation, unless the user has opened something else meanwhile. */
  finish({ id }: KeptAutomation): void {
    this.page.fresh = id;
    // Settled before the reload begins, not when its callback runs.
    const isHere = this.page.isShown && this.page.view === 'builder' && this.builder?.copy.id === id;
    void this.page.reload(() => isHere && this.page.showMade(id));
  }
}
