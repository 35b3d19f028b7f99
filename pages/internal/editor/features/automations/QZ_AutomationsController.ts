import { inNextFrame } from '#common/utils/next-frame.ts';
import './automations.css';
import './builder/builder.css';
import { problemText } from '#common/problems.ts';
import { isTextField } from '#common/utils/focus.ts';
import { focusCanvas } from '#common/widgets/canvas-focus.ts';
import { closeDialogs } from '#common/widgets/dialog.ts';
import { notice } from '#common/widgets/notice.ts';
import { confirm } from '#common/widgets/questions.ts';
import type { AutomationList, HistoryFilter, KeptAutomation } from '#contract/automations/calls.ts';
import type { Catalogue } from '#contract/automations/catalogue.ts';
import type { TargetSpace } from '#contract/automations/places.ts';
import { quazelEvents } from '#contract/automations/quazel-events.ts';
import type { AutomationRun } from '#contract/automations/run.ts';
import { runSteps } from '#contract/automations/runs.ts';
import type { Template } from '#contract/automations/templates.ts';
import { contentTypes } from '#contract/automations/types.ts';
import { AutomationProblem, automationCall } from '#subjects/automations/call.ts';
import { withItem } from '#subjects/workspaces/with-item.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import type { AutomationLink } from '../../window/automation-links.ts';
import { Addresses } from './Addresses.ts';
import { Building } from './builder/Building.ts';
import { ConnectedApps } from './ConnectedApps.ts';
import { FollowedRuns } from './FollowedRuns.ts';
import { Gallery } from './Gallery.ts';
import { saveTemplate } from './save-template.ts';
import { automationsPage } from './view/page.ts';

export type ViewName = 'list' | 'start' | 'builder' | 'history' | 'apps';

/** The route to the automations: an address, and from a board its own list. */
export interface Route extends AutomationLink {
  readonly onBoard?: boolean;
  /** A new one that adds to the open board. */
  readonly forBoard?: boolean;
  /** The user moves through the history of the window. */
  readonly isReturn?: boolean;
}

/** The automations of the user, over the open board: their list, templates to start from, and their runs. */
export class QZ_AutomationsController {
  isShown = false;
  view: ViewName = 'list';

  /** The list from the last successful load. */
  list: AutomationList | null = null;
  loadError = '';
  /** Does again what a load has failed to do. */
  retry: () => unknown = () => {};
  private loads = 0;

  /** The list holds only what adds to this board. */
  ofBoard: { readonly id: string; readonly title: string } | null = null;
  tab: 'mine' | 'quazel' | 'team' | null = null;
  query = '';
  /** The chip of My automations that is pressed. */
  filter = 'all';
  /** Why the user is here, and not where an address led. */
  gone = '';
  /** What is wrong with an automation, by its id. */
  readonly notes = new Map<string, string>();
  /** The automation that was just made. */
  fresh = '';

  readonly templates = new Map<string, Template>();
  readonly gallery: Gallery;
  popular: readonly Template[] | null = null;
  private starts = 0;

  readonly apps: ConnectedApps = new ConnectedApps(this);
  readonly building: Building;
  /** The view from which the builder was opened. */
  private before: 'list' | 'start' = 'list';

  readonly followed: FollowedRuns;

  history: {
    readonly id: string;
    readonly filter: HistoryFilter;
    readonly runs: readonly AutomationRun[];
    readonly problem?: string;
  } | null = null;

  /** Grows with each step of the user. What was asked for before it opens nothing any more. */
  moves = 0;

  private readonly addresses: Addresses;
  /** The next view takes the place of an address that leads nowhere. */
  private isReplacing = false;

  constructor(readonly editor: EditorController) {
    this.building = new Building(this);
    this.gallery = new Gallery((templates) => this.remember(templates), this.redraw);
    this.addresses = new Addresses(
      (link) => {
        // A link may lead to another view by now: that adds no further entry to the history.
        this.isReplacing = true;
        this.show({ ...link, isReturn: true });
      },
      () => this.hide(),
      editor.lifetime,
    );
    document.addEventListener('keydown', this.useKey, { signal: editor.lifetime });
    const page = { keepRun: this.keepRun, runEnded: () => void this.reload(), tick: () => this.isShown && this.redraw() };
    this.followed = new FollowedRuns(page, editor.lifetime);
  }

  // Opening and closing

  open(route: Route = {}): void {
    void this.leave(() => {
      this.gallery.forget();
      this.building.lists.renew();
      void qz_main.sidebarController?.makePrivateSpace();
      this.show(route);
    });
  }

  private show(route: Route): void {
    const { editor } = this;
    closeDialogs();
    if (!this.isShown) {
      this.isShown = true;
      editor.clearSelection();
      editor.cover();
      inNextFrame(() => document.getElementById('qzAutomations')?.focus({ preventScroll: true }));
    }
    this.ofBoard = route.onBoard ? this.board : null;
    // The automation may have been made since the list was loaded.
    if (!this.list || (route.id && !this.find(route.id))) {
      const moves = ++this.moves;
      void this.reload(() => moves === this.moves && this.route(route));
      this.redraw();
      return;
    }
    this.route(route);
    // What is known shows at once, and what has changed a little later.
    void this.reload(() => {
      const { shownId } = this;
      if (shownId && !this.find(shownId)) this.route({ id: shownId });
    }, true);
  }

  /** Gives the board back, also in the history. Ends once it has the address again, or the user stays. */
  async close(): Promise<void> {
    let back: Promise<unknown> | undefined;
    await this.leave(() => {
      this.hide();
      back = this.addresses.leave();
    });
    await back;
  }

  private hide(): void {
    if (!this.isShown) return;
    closeDialogs();
    this.isShown = false;
    this.moves++;
    this.fresh = '';
    this.building.forgetShaping();
    this.editor.uncover();
    qz_main.sidebarController?.automationsShown(false);
    this.redraw();
    // What had the focus goes with the view.
    inNextFrame(() => !this.isShown && focusCanvas(this.editor.canvas.holder));
  }

  draw(): unknown {
    return this.isShown ? automationsPage(this) : undefined;
  }

  readonly redraw = (): void => this.editor.redraw();

  /** What no field or menu has taken. */
  private readonly useKey = (event: KeyboardEvent): void => {
    const isOpen = document.querySelector(':popover-open:not(.qz-notices), dialog:modal');
    const isTaken = event.defaultPrevented || isTextField(event.target as Element) || isOpen;
    if (event.key !== 'Escape' || !this.isShown || isTaken) return;
    event.preventDefault();
    if (!this.building.closeOpen() && !this.apps.closeOpen()) this.close();
  };

  get board(): { readonly id: string; readonly title: string } | null {
    const { projectObj } = this.editor;
    // Nothing is made in the middle of somebody's screens.
    return projectObj && qz_main.IDEAMODE && !qz_main.FILEMODE ? { id: projectObj.id, title: projectObj.title || 'This board' } : null;
  }

  get targets(): readonly TargetSpace[] {
    return qz_main.sidebarController?.boardTargets() ?? [];
  }

  get catalogue(): Catalogue {
    const { apps = [], placeable = {}, templateIndex = { fits: [] } } = this.list ?? {};
    return { apps, placeable, templateIndex, types: contentTypes, quazelEvents };
  }

  // Data

  get automations(): readonly KeptAutomation[] {
    return this.list?.automations ?? [];
  }

  find(id: string): KeptAutomation | undefined {
    return this.automations.find((each) => each.id === id);
  }

  /** Puts in what the service has answered. False for one that is not in the list. */
  apply(automation: KeptAutomation): boolean {
    const { list } = this;
    const isKnown = this.find(automation.id) !== undefined;
    if (list && isKnown)
      this.list = { ...list, automations: list.automations.map((each) => (each.id === automation.id ? automation : each)) };
    this.redraw();
    return isKnown;
  }

  /** A quiet load that fails, or that another has overtaken, changes nothing. */
  async reload(then?: () => unknown, isQuiet = false): Promise<void> {
    const { loads } = this;
    try {
      const list = await automationCall('list', {});
      if (isQuiet && loads !== this.loads) return;
      this.list = list;
      this.loadError = '';
      this.loads++;
      this.building.followList();
      void qz_main.sidebarController?.fetchAutomations(list.automations);
      then?.();
    } catch (error) {
      if (!isQuiet) {
        this.loadError = problemText(error);
        this.retry = () => this.reload(then);
      }
    }
    this.redraw();
  }

  /** A run has ended, perhaps one that another window has started. */
  async refresh(): Promise<void> {
    if (!this.isShown) return;
    await this.reload(undefined, true);
    const { view, history } = this;
    if (view !== 'history' || !history) return;
    const { runs } = await automationCall('runs', { id: history.id, status: history.filter }).catch(() => history);
    if (this.history === history) this.history = { ...history, runs };
    this.redraw();
  }

  private remember(templates: readonly Template[]): void {
    for (const template of templates) this.templates.set(template.id, template);
  }

  // Views

  route({ id, history, template, view, tab, forBoard, isReturn }: Route): void {
    this.moves++;
    // What is not saved yet is still there for a user who comes back to it.
    if (this.building.isAt({ id, history, template, view })) {
      if (this.view === 'apps' && this.apps.before === 'builder') return void this.apps.goBack();
      if (isReturn && this.building.builder?.hasWork) return void this.enter('builder');
    }
    this.followed.forget();
    this.gone = '';
    if (id && !this.find(id)) {
      this.gone = 'That automation was deleted, or it is not yours.';
      this.isReplacing = true;
      id = undefined;
    }
    const found = id && this.find(id);
    if (found) return void (history ? this.showHistory(found.id) : this.building.edit(found));
    if (template) return void this.openTemplateLink(template);
    if (view === 'new') return void (forBoard && this.board ? this.building.startBlank(true) : this.openStart());
    if (view === 'apps') return void this.apps.open();
    if (!this.ofBoard) this.tab = tab ?? null;
    this.showList();
  }

  showList(): void {
    const { automations, gallery } = this;
    if (this.tab === 'mine' && automations.length === 0) this.tab = null;
    if (!this.ofBoard) this.tab ??= automations.length > 0 ? 'mine' : gallery.tab;
    if (this.tab && this.tab !== 'mine') gallery.tab = this.tab;
    if (gallery.failure) gallery.forget();
    this.enter('list');
  }

  showTab(tab: 'mine' | 'quazel' | 'team'): void {
    if (tab !== 'mine' && tab !== this.gallery.tab) Object.assign(this.gallery, { tab, category: '', app: '' });
    this.tab = tab;
    this.ofBoard = null;
    this.showList();
  }

  /** Shows a new automation in the list that the user has come from: that of a board, or their own. */
  showMade(id: string): void {
    if (this.ofBoard && this.find(id)?.in?.boardId === this.ofBoard.id) this.showList();
    else this.showTab('mine');
  }

  enter(view: ViewName): void {
    if (view !== 'start') this.building.forgetShaping();
    this.moves++;
    if (view !== 'list') {
      this.gone = '';
      this.fresh = '';
    }
    if (view === 'builder' && this.view !== 'builder' && this.view !== 'apps') this.before = this.view === 'start' ? 'start' : 'list';
    this.view = view;
    // The user may have closed it while something loaded.
    if (!this.isShown) return;
    this.tellAddress();
    this.redraw();
    document.querySelector('#qzAutomations .automations-scroll')?.scrollTo(0, 0);
  }

  /** The list of automations, not that of templates. */
  private get isListShown(): boolean {
    return this.view === 'list' && (this.ofBoard !== null || this.tab === 'mine');
  }

  /** The automation that has the view to itself. */
  get shownId(): string {
    const { view, history, building } = this;
    return (view === 'history' ? history?.id : view === 'builder' ? building.builder?.copy.id : '') ?? '';
  }

  tellAddress(): void {
    qz_main.sidebarController?.automationsShown(true, this.shownId);
    this.addresses.write(this.path, this.isReplacing);
    this.isReplacing = false;
  }

  /** Asks first where the user would lose what is not saved yet. */
  async leave(go: () => unknown): Promise<void> {
    const isBuilding = this.view === 'builder' || (this.view === 'apps' && this.apps.before === 'builder');
    const hasWork = this.isShown && isBuilding && this.building.builder?.hasWork;
    const question = { detail: 'What you have changed in this automation would be lost.', action: 'Leave', refusal: 'Stay', danger: true };
    if (hasWork && !(await confirm('Leave without saving?', question))) return;
    const { builder } = this.building;
    this.building.isGivenUp = true;
    try {
      await go();
    } finally {
      this.building.isGivenUp = false;
    }
    const isStill = this.isShown && this.view === 'builder' && this.building.builder === builder;
    if (!isStill) builder?.dropWork();
  }

  /** Out of the builder. */
  goBack(): void {
    if (this.before === 'start') void this.openStart();
    else this.showList();
  }

  private get path(): string[] {
    if (this.view === 'builder') return this.building.path;
    if (this.view === 'start') return ['new'];
    if (this.view === 'apps') return ['apps'];
    if (this.view === 'history' && this.history) return [this.history.id, 'history'];
    if (this.ofBoard || this.tab === 'mine') return [];
    return this.tab === 'team' ? ['templates', 'team'] : ['templates'];
  }

  async openStart(): Promise<void> {
    if (await this.building.resume()) return;
    const number = ++this.starts;
    this.popular = null;
    this.enter('start');
    const page = await automationCall('templates', { tab: 'quazel', sort: 'popular', offset: 0, limit: 5 }).catch(() => null);
    if (number !== this.starts) return;
    this.popular = page?.templates ?? [];
    this.remember(this.popular);
    this.redraw();
  }

  private async openTemplateLink(id: string): Promise<void> {
    const { moves } = this;
    let problem = 'That template is no longer available.';
    const { template } = await automationCall('template', { id }).catch((error) => {
      problem = problemText(error);
      return { template: null };
    });
    if (moves !== this.moves) return;
    if (template) return this.useTemplate(template);
    this.gone = problem;
    this.isReplacing = true;
    this.tab = 'quazel';
    this.showList();
  }

  // Templates

  useTemplate(template: Template): void {
    this.building.fromTemplate(template);
  }

  async deleteTemplate(id: string): Promise<void> {
    await automationCall('deletetemplate', { id }).catch((error) => notice(problemText(error), { time: 6000 }));
    await this.gallery.load();
  }

  async saveTemplate(automation: KeptAutomation): Promise<void> {
    const { building, gallery } = this;
    const { builder } = building;
    if (builder?.isChanged) return builder.tell({ error: 'Save your changes first, then save it as a template.' });
    const saved = await saveTemplate(this, automation);
    if (!saved) return;
    Object.assign(gallery, { tab: saved === 'public' ? 'quazel' : 'team', category: '', app: '', query: '' });
    gallery.forget();
    await this.reload(undefined, true);
    notice(saved === 'public' ? 'Published for everyone.' : 'Saved for your team, under Team.');
  }

  // Runs

  /** What is known of a run stands alike in the list, the builder and the history. */
  private readonly keepRun = (automation: string, run: AutomationRun): void => {
    const known = this.find(automation);
    const without = known?.runs.filter(({ id }) => id !== run.id) ?? [];
    const isNew = without.length === known?.runs.length;
    const withRun = (runs: readonly AutomationRun[]) => runs.map((each) => (each.id === run.id ? run : each));
    if (known) this.apply({ ...known, runs: isNew ? [run, ...without] : withRun(known.runs) });
    if (this.history?.id === automation) this.history = { ...this.history, runs: withRun(this.history.runs) };
    this.redraw();
  };

  stepsOf = (automation: KeptAutomation) => runSteps(automation, this.catalogue);

  /** Whether the user is to be told that a run has ended: not where it shows anyway, nor in another window than the one that has started it by hand. */
  hears(automation: string, { id, triggerKind }: AutomationRun): boolean {
    const hasCard = this.isListShown && this.followed.has(id);
    if (this.isShown && (hasCard || this.shownId === automation)) return false;
    return this.followed.has(id) || triggerKind !== 'manual';
  }

  async showHistory(id: string, filter: HistoryFilter = this.history?.id === id ? this.history.filter : ''): Promise<void> {
    const moves = ++this.moves;
    try {
      const { runs } = await automationCall('runs', { id, status: filter });
      if (moves !== this.moves) return;
      const isHere = this.shownId === id && this.view === 'history';
      this.history = { id, filter, runs };
      if (!isHere) this.enter('history');
    } catch (error) {
      if (moves !== this.moves) return;
      this.tellHere(id, error);
    }
    this.redraw();
  }

  /** Tells a problem in the view that is open. */
  tellHere(id: string, error: unknown): void {
    const problem = problemText(error);
    if (this.view === 'history' && this.history?.id === id) this.history = { ...this.history, problem };
    else if (this.isListShown) this.notes.set(id, problem);
    else notice(problem, { time: 6000 });
    if (error instanceof AutomationProblem && error.refusal.isGone) void this.reload(() => this.route({ id }));
  }

  /** The board that a run has made, with what is new in view. */
  async openBoard({ boardId, itemIds = [] }: Pick<AutomationRun, 'boardId' | 'itemIds'>): Promise<void> {
    if (!boardId) return;
    if (boardId === this.board?.id) {
      this.close();
      for (const component of this.editor.page?.childComponents.data ?? []) {
        if (itemIds.includes(component.cid)) return this.editor.scrollToComponent(component);
      }
      return;
    }
    const bar = await this.editor.use('derezBarController');
    await withItem(
      boardId,
      (project) => this.leave(() => bar?.openProject(project, false, itemIds.length > 0 ? `#/items/${itemIds.join(',')}` : '')),
      () => notice('This board is no longer there, or no longer shared with you.'),
    );
  }
}

declare global {
  interface QZ_Main {
    qz_automationsHost?: QZ_AutomationsController;
  }
}
