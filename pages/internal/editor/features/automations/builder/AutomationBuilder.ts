import { problemText } from '#common/problems.ts';
import { inNextFrame } from '#common/utils/next-frame.ts';
import type { DatabaseColumn, KeptAutomation, SettingField } from '#contract/automations/calls.ts';
import { type App, appEventOf, appOf, type Idea, queryOf } from '#contract/automations/catalogue.ts';
import { setType } from '#contract/automations/choices.ts';
import { fitMapping, type PlaceOptions, placeKey, waitsForList } from '#contract/automations/mapping.ts';
import { readIdeas } from '#contract/automations/reads.ts';
import type { Automation, Make, SavedAutomation, Schedule } from '#contract/automations/record.ts';
import { fixOf } from '#contract/automations/remarks.ts';
import {
  automationKey,
  goneWatch,
  missingWatch,
  type Problem,
  payload,
  problemBeforeSaving,
  renamedKey,
} from '#contract/automations/saving.ts';
import { readApp } from '#contract/automations/source.ts';
import { firstTodo, type Todo, todosOf } from '#contract/automations/todo.ts';
import { AutomationProblem } from '#subjects/automations/call.ts';
import type { Answer } from './AnswerCache.ts';
import type { Around } from './Around.ts';
import { PartMenu } from './PartMenu.ts';

export interface BuilderStatus {
  readonly busy?: string;
  readonly error?: string;
  /** The field that the error is about. */
  readonly at?: Problem;
  /** The app that has to be connected first. */
  readonly fix?: { readonly app: App; readonly label: string };
}

/** An automation while it is made or changed. Another one gets a builder of its own, so a late answer finds the copy that it belongs to. */
export class AutomationBuilder {
  readonly menu: PartMenu;
  status: BuilderStatus = {};
  isMoreOpen = false;
  areModelsOpen = false;
  areIdeasOpen = false;
  /** The schedule that it began with, to go back to. */
  readonly schedule: Schedule | undefined;
  /** The key of the copy as it was last saved; empty for a new one. */
  private savedKey: string;
  /** The key of the copy before the user has done anything. */
  private firstKey = '';
  /** The instructions of the idea that was used last. */
  private ideaPrompt = '';
  /** The settings for which More options has opened. */
  private settingsKey = '';

  constructor(
    public copy: Automation,
    readonly around: Around,
    /** Each choice leads on to the next part that is open. */
    public isWalking = false,
  ) {
    this.savedKey = copy.id ? automationKey(copy) : '';
    this.schedule = copy.when?.kind === 'schedule' ? copy.when : undefined;
    this.menu = new PartMenu(this);
    if (copy.pausedReason) this.status = this.failureOf(copy.pausedReason);
    around.lists.retry();
    // Somebody may have changed the fields of a table since.
    around.lists.places.clear();
    this.follow();
    this.firstKey = automationKey(this.copy);
  }

  // The copy

  change(copy: Automation): void {
    if (this.keyOfPlace !== placeKey(copy, this.around.catalogue)) this.around.lists.retry();
    this.copy = copy;
    // What a field was marked for is being mended.
    if (this.status.at) this.status = {};
    this.follow();
    this.around.redraw();
  }

  changeMake(make: Partial<Make>): void {
    this.change({ ...this.copy, make: { ...this.copy.make, ...make } });
  }

  /** Asks for what the copy needs now, and takes what has come. */
  follow(): void {
    const fitted = fitMapping(this.copy, this.placeOptions?.value);
    if (fitted !== this.copy && automationKey(this.copy) === this.firstKey) this.firstKey = automationKey(fitted);
    this.copy = fitted;
    const fields = this.settings;
    const key = JSON.stringify(this.copy.when?.kind === 'app' && [this.copy.when.app, this.copy.when.event]);
    if (fields.length === 0 || this.settingsKey === key) return;
    this.settingsKey = key;
    const config = this.copy.when?.kind === 'app' ? this.copy.when.config : {};
    const isOpen = ({ key, required, defaultValue = null }: SettingField) => required && defaultValue === null && !config?.[key];
    if (fields.some(isOpen)) this.isMoreOpen = true;
  }

  get isNew(): boolean {
    return !this.copy.id;
  }

  get isChanged(): boolean {
    return automationKey(this.copy) !== this.savedKey;
  }

  /** The user has done something here that is not saved. */
  get hasWork(): boolean {
    return this.isChanged && automationKey(this.copy) !== this.firstKey;
  }

  /** The user no longer wants it. */
  dropWork(): void {
    this.firstKey = automationKey(this.copy);
  }

  /** What the main button names though it can be pressed: it leads to the field. */
  get problem(): Problem | undefined {
    return problemBeforeSaving(this.copy, this.around.catalogue, this.placeOptions?.value);
  }

  get todo(): Todo | undefined {
    return firstTodo(this.copy, this.around.catalogue, this.placeOptions?.value);
  }

  /** The first app that the automation needs and that the user is not signed in to. */
  get appToConnect(): App | undefined {
    const { catalogue } = this.around;
    return [readApp(this.copy, catalogue), appOf(catalogue, this.copy.then?.app)].find((app) => app?.connected === false);
  }

  // What the service tells

  /** The settings of the app's event. Without an answer there are none. */
  get settings(): readonly SettingField[] {
    const { copy, around } = this;
    if (copy.when?.kind !== 'app' || appOf(around.catalogue, copy.when.app)?.connected === false) return [];
    const { app, event } = copy.when;
    const ask = async () => (await around.call('fields', { app, event })).fields;
    return around.lists.settings.get(`${app}:${event}`, ask).value ?? [];
  }

  /** The columns that the event can wait for. Nothing while nothing is watched. */
  get columns(): Answer<readonly DatabaseColumn[]> | undefined {
    const { copy, around } = this;
    if (copy.when?.kind !== 'app' || !copy.when.watch) return undefined;
    const { app, event, watch } = copy.when;
    const ask = async () => (await around.call('onlycolumns', { app, event, scope: watch.id })).columns;
    return around.lists.columns.get(`${app}|${event}|${watch.id}`, ask);
  }

  private get keyOfPlace(): string | undefined {
    return placeKey(this.copy, this.around.catalogue);
  }

  /** What can be put where. Nothing while that is not to be asked. */
  get placeOptions(): Answer<PlaceOptions> | undefined {
    const { copy, around, keyOfPlace } = this;
    const app = readApp(copy, around.catalogue);
    const { when, in: place, make } = copy;
    if (!keyOfPlace || !app || !make.type || waitsForList(copy, around.catalogue)) return undefined;
    const { type, read, readBy = 'list' } = make;
    const fields = {
      app: app.id,
      type,
      read,
      readBy,
      event: when?.kind === 'app' ? when.event : '',
      ...(when?.kind === 'app' && when.watch && { watch: when.watch.id }),
      ...(place?.mode === 'item' && { boardId: place.boardId, itemId: place.itemId }),
    };
    return around.lists.places.get(keyOfPlace, async () => (await around.call('placefields', fields)).options);
  }

  // Ideas

  get ideas(): readonly Idea[] {
    return readIdeas(this.copy, this.around.catalogue);
  }

  /** The instructions follow the ideas until the user writes some. */
  useIdea({ prompt, type }: Idea): void {
    const { copy, around, ideas, ideaPrompt } = this;
    const written = copy.make.prompt;
    const isTheirs = !written.trim() || written === ideaPrompt || ideas.some((idea) => idea.prompt === written);
    if (isTheirs) this.ideaPrompt = prompt;
    const next = isTheirs ? { ...copy, make: { ...copy.make, prompt } } : copy;
    const isOther = type && type !== copy.make.type && copy.in?.mode !== 'item';
    const { noun: _, ...make } = next.make;
    this.change(isOther ? setType({ ...next, make: { ...make, title: '' } }, type, around.catalogue) : next);
  }

  // Saving

  /** What was saved, or nothing where that failed. What is changed meanwhile is still to be saved. */
  async save(): Promise<KeptAutomation | undefined> {
    const { copy, problem } = this;
    // A second press, before the button is off
    if (this.status.busy) return undefined;
    // One that is on would wait for ever.
    if (copy.active && this.asksWatch()) return undefined;
    if (problem) {
      this.tell({ error: problem.text, at: problem });
      if (problem.at === 'then') this.menu.openStep();
      return undefined;
    }
    this.tell({ busy: 'Saving' });
    const saved = await this.send(copy);
    if (saved) this.tell({});
    return saved;
  }

  /** Gives the copy as it was sent to the service. */
  private async send(sent: Automation): Promise<KeptAutomation | undefined> {
    const { around } = this;
    const key = automationKey(sent);
    try {
      const { automation } = await around.call('save', { automation: payload(sent, around.timezone) as SavedAutomation });
      const { id, active, name, pausedReason = '' } = automation;
      this.copy = { ...this.copy, id, active, pausedReason, ...(this.copy.name === sent.name && { name }) };
      this.savedKey = renamedKey(key, name);
      around.keep(automation);
      if (!sent.id) around.tellAddress();
      return automation;
    } catch (error) {
      this.fail(error);
      return undefined;
    }
  }

  /** Only where the name is all that has changed. */
  async saveTitle(): Promise<void> {
    const { copy, savedKey, status, todo } = this;
    const isOnlyName = this.isChanged && automationKey(copy) === renamedKey(savedKey || '[""]', copy.name);
    if (this.isNew || status.busy || todo || !isOnlyName) return;
    await this.send(copy);
    this.around.redraw();
  }

  /** Saves it, and has it work by itself from now on. */
  async turnOn(): Promise<void> {
    if (this.status.busy || this.asksWatch()) return;
    const saved = await this.save();
    if (!saved) return;
    this.tell(saved.active ? {} : { busy: 'Turning on' });
    try {
      const automation = saved.active ? saved : (await this.around.call('toggle', { id: saved.id, active: true })).automation;
      this.copy = { ...this.copy, active: true };
      this.tell({});
      this.around.finish(automation);
    } catch (error) {
      this.fail(error);
    }
  }

  /** The link turns at once, and back where the service refuses. */
  async toggle(): Promise<void> {
    const { id, active = false } = this.copy;
    if (!id || this.status.busy || (!active && this.asksWatch())) return;
    this.copy = { ...this.copy, active: !active };
    this.tell({ busy: active ? 'Turning off' : 'Turning on' });
    try {
      this.around.keep((await this.around.call('toggle', { id, active: !active })).automation);
      this.tell({});
    } catch (error) {
      this.copy = { ...this.copy, active };
      this.fail(error);
    }
  }

  /** Runs it as it stands here; a new one stays off. */
  async run(): Promise<void> {
    const { id } = this.copy;
    const kept = this.isChanged ? await this.save() : id ? this.around.find(id) : undefined;
    if (!kept) return;
    this.tell({});
    await this.around.run(kept);
  }

  /** Leads to the thing that the event has to watch. True where that is missing. */
  asksWatch(isQuiet = false): boolean {
    const { copy, around, menu } = this;
    const text = missingWatch(copy, around.catalogue);
    if (!text || copy.when?.kind !== 'app') return false;
    const app = appOf(around.catalogue, copy.when.app);
    const picker = appEventOf(around.catalogue, copy.when)?.watch?.picker;
    if (!isQuiet) this.tell({ error: text });
    if (app?.connected === false) {
      if (!isQuiet) menu.open('when');
      return true;
    }
    menu.openPick('when', app, picker);
    return true;
  }

  /** Leads to what has to change before a paused automation can go on: the thing that the reason names as gone, else the first open part. */
  mend(): void {
    const { copy, around, menu } = this;
    const { when, make } = copy;
    if (when?.kind === 'app' && goneWatch(copy)) {
      menu.openPick('when', appOf(around.catalogue, when.app), appEventOf(around.catalogue, when)?.watch?.picker);
      return;
    }
    const [todo] = todosOf(copy, around.catalogue);
    if (!todo) return;
    const app = readApp(copy, around.catalogue);
    const query = make.read && 'query' in make.read ? queryOf(app, make.read.query) : undefined;
    menu.openPick(todo.part, app, todo.part === 'read' ? query?.pick : undefined);
  }

  /** A link of the warning that it would run too often. */
  readonly fixVolume = (fix: string): void => {
    const { copy, menu, around } = this;
    if (fix === 'topic') {
      this.isMoreOpen = true;
      around.redraw();
      inNextFrame(() => document.getElementById('builderFilter')?.focus());
      return;
    }
    menu.open('when');
    if (fix === 'schedule') menu.openSchedule(copy.when?.kind === 'schedule' ? copy.when : undefined);
    const app = copy.when?.kind === 'app' ? appOf(around.catalogue, copy.when.app) : undefined;
    const picker = appEventOf(around.catalogue, copy.when)?.watch?.picker;
    if (fix === 'watch' && app && picker && app.connected !== false) menu.startPick(app, picker, 'watch');
  };

  tell(status: BuilderStatus): void {
    this.status = status;
    this.around.redraw();
  }

  private fail(error: unknown): void {
    const { isGone, needsConnect } = error instanceof AutomationProblem ? error.refusal : {};
    // What was deleted elsewhere can be saved again, as a new one.
    if (isGone) {
      this.copy = { ...this.copy, id: null, active: false };
      this.savedKey = '';
    }
    const app = appOf(this.around.catalogue, needsConnect);
    this.tell({ ...this.failureOf(problemText(error)), ...(app && { fix: { app, label: `Connect ${app.name}` } }) });
  }

  /** An error with the button that mends it, if there is one. */
  failureOf(error: string): BuilderStatus {
    const fix = fixOf(error, this.around.catalogue);
    return { error, ...(fix && { fix }) };
  }
}
