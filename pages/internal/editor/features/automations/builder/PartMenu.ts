import { problemText } from '#common/problems.ts';
import type { ActionField, App, AppQuery, PickedItem } from '#contract/automations/catalogue.ts';
import { setRead, setWatch, setWhen } from '#contract/automations/choices.ts';
import { modeOf } from '#contract/automations/modes.ts';
import type { Automation, FollowUp, Schedule } from '#contract/automations/record.ts';
import { missingThenField } from '#contract/automations/saving.ts';
import { firstTime } from '#contract/automations/schedule.ts';
import { readApp } from '#contract/automations/source.ts';
import { type SentencePart, todosOf } from '#contract/automations/todo.ts';
import { matchesSearch } from '#contract/search.ts';
import type { AutomationBuilder } from './AutomationBuilder.ts';
import { howMenu } from './menu/how.ts';
import { lastStepMenu } from './menu/last-step.ts';
import type { MenuContent, MenuRow } from './menu/MenuContent.ts';
import { makeMenu } from './menu/make.ts';
import { pickMenu } from './menu/pick.ts';
import { placeMenu } from './menu/place.ts';
import { readMenu } from './menu/read.ts';
import { sourceMenu } from './menu/source.ts';
import { triggerMenu } from './menu/trigger.ts';

export type Pane = 'root' | 'schedule' | 'ask' | 'describe' | 'pick' | 'boards' | 'frames' | 'how' | 'action';

/** An item that is being picked from the lists of an app, level by level. */
export interface Pick {
  readonly app: App;
  /** The pickers from the top down to the one that is meant. */
  readonly chain: readonly string[];
  /** What was picked on the levels above. */
  readonly parents: readonly PickedItem[];
  readonly purpose: 'watch' | 'read' | 'then';
  /** The field of the last step that gets what is picked. */
  readonly field?: ActionField;
}

const menus = {
  from: sourceMenu,
  when: triggerMenu,
  read: readMenu,
  make: makeMenu,
  how: howMenu,
  in: placeMenu,
  inboard: placeMenu,
  then: lastStepMenu,
};

const fresh = {
  pane: 'root' as Pane,
  search: '',
  marked: 0,
  pick: null as Pick | null,
  step: null as FollowUp | null,
  schedule: null as Schedule | null,
  query: null as AppQuery | null,
  /** What the user types in a pane with a form. */
  words: '',
  isBusy: false,
  error: '',
  /** The field that keeps a form from being taken. */
  invalid: '',
  /** A component is chosen, and this is its board. */
  isComponent: false,
  board: null as { readonly id: string; readonly title: string } | null,
  /** The menu began with the components of that board. */
  beganAtFrames: false,
  space: '',
};

/** The menu beneath a part of the sentence, pane by pane. It knows no element: the view draws its content. */
export class PartMenu {
  part: SentencePart | null = null;
  state: typeof fresh = fresh;
  private conversions = 0;

  constructor(readonly builder: AutomationBuilder) {}

  get copy(): Automation {
    return this.builder.copy;
  }

  get around(): AutomationBuilder['around'] {
    return this.builder.around;
  }

  // Opening and closing

  open(part: SentencePart): void {
    const place = this.copy.in;
    this.part = part;
    this.state = fresh;
    if (part === 'in' && place?.mode === 'item' && place.boardId) {
      const board = { id: place.boardId, title: place.title ?? '' };
      this.state = { ...fresh, pane: 'frames', isComponent: true, board, beganAtFrames: true };
    } else if (part === 'inboard') this.state = { ...fresh, pane: 'boards', isComponent: true };
    this.around.redraw();
  }

  /** A part that picks from a list of an app shows that list at once. */
  openPick(part: SentencePart, app: App | undefined, picker: string | undefined): void {
    this.open(part);
    if (app && picker) this.startPick(app, picker, part === 'read' ? 'read' : 'watch');
  }

  /** The last step with what it still needs. */
  openStep(): void {
    this.open('then');
    const invalid = missingThenField(this.copy, this.around.catalogue)?.key ?? '';
    if (this.copy.then) this.go('action', { step: this.copy.then, invalid });
  }

  close(): void {
    this.part = null;
    this.state = fresh;
    this.around.redraw();
  }

  /** The user has chosen. A user who fills in one part after the other goes on with the next. */
  finish(copy: Automation): void {
    const { part } = this;
    this.close();
    this.builder.change(copy);
    if (!this.builder.isWalking) return;
    const [next] = todosOf(copy, this.around.catalogue);
    if (!next) this.builder.isWalking = false;
    else if (next.part !== part) this.open(next.part);
  }

  set(state: Partial<typeof fresh>): void {
    this.state = { ...this.state, ...state };
    this.around.redraw();
  }

  go(pane: Pane, state: Partial<typeof fresh> = {}): void {
    this.set({ pane, search: '', marked: 0, error: '', invalid: '', ...state });
  }

  back(): void {
    const { pane, pick, beganAtFrames } = this.state;
    if (pane === 'root') return void this.close();
    if (pane === 'pick' && pick && pick.parents.length > 0)
      return void this.go('pick', { pick: { ...pick, parents: pick.parents.slice(0, -1) } });
    if (pane === 'pick' && pick?.purpose === 'then') return void this.go('action', { pick: null });
    if (pane === 'frames') return void (beganAtFrames ? this.close() : this.go('boards'));
    if (pane === 'how') return void this.go('frames');
    this.go('root', { pick: null, isComponent: false });
  }

  // Rows

  get content(): MenuContent {
    if (this.state.pane === 'pick') return pickMenu(this);
    return menus[this.part ?? 'from'](this);
  }

  get rows(): readonly MenuRow[] {
    return this.content.groups.flatMap(({ rows }) => rows);
  }

  mark(step: 1 | -1): void {
    const open = this.rows.flatMap((row, index) => (row.isDisabled ? [] : [index]));
    const at = open.indexOf(this.state.marked);
    const marked = at < 0 ? open[0] : open[Math.min(open.length - 1, Math.max(0, at + step))];
    if (marked !== undefined) this.set({ marked });
  }

  choose(row = this.rows[this.state.marked]): void {
    if (row && !row.isDisabled) row.choose();
  }

  /** Whether the words of the search are in the text. */
  finds = (text: string): boolean => matchesSearch(text, this.state.search);

  // Times

  openSchedule(schedule?: Schedule): void {
    this.go('schedule', { schedule: schedule ?? { kind: 'schedule', every: 'week', time: firstTime, weekday: 0 } });
  }

  /** Only what belongs to the frequency is kept. */
  useSchedule(): void {
    const { schedule } = this.state;
    if (!schedule) return;
    const { every, time = firstTime, weekday = 0, monthday = 1, days = [] } = schedule;
    if (every === 'days' && days.length === 0) return void this.set({ invalid: 'days' });
    const minute = String(Math.floor(Number(time.slice(-2)) / 5) * 5).padStart(2, '0');
    const when: Schedule = {
      kind: 'schedule',
      every,
      time: every === 'hour' ? time.slice(0, 3) + minute : time,
      ...(every === 'week' && { weekday }),
      ...(every === 'month' && { monthday }),
      ...(every === 'days' && { days }),
    };
    this.finish(setWhen(this.copy, when, this.around.catalogue));
  }

  // Picking from an app

  startPick(app: App, picker: string, purpose: Pick['purpose'], field?: ActionField): void {
    const levels = app.pickers.find(({ id }) => id === picker)?.levels ?? [];
    this.go('pick', { pick: { app, chain: [...levels, picker], parents: [], purpose, ...(field && { field }) } });
  }

  pickItem(item: PickedItem): void {
    const { pick, step, query } = this.state;
    if (!pick) return;
    const { catalogue } = this.around;
    if (pick.parents.length < pick.chain.length - 1) return void this.go('pick', { pick: { ...pick, parents: [...pick.parents, item] } });
    if (pick.purpose === 'watch') {
      if (this.builder.status.error) this.builder.status = {};
      return void this.finish(setWatch(this.copy, item, catalogue));
    }
    if (pick.purpose === 'then') {
      if (!step || !pick.field) return;
      const { key } = pick.field;
      // The id is what the app needs, and the name what the user reads.
      return void this.go('action', {
        pick: null,
        step: { ...step, config: { ...step.config, [key]: item.id, [`${key}Name`]: item.name } },
      });
    }
    const { id, name, fields = {} } = item;
    const parent = pick.parents.at(-1);
    const read = { query: query?.id ?? '', value: { id, name, fields }, ...(parent && { parent: { id: parent.id, name: parent.name } }) };
    this.finish(setRead(this.copy, read, catalogue));
  }

  // What is read

  get isExact(): boolean {
    return ['copy', 'listed'].includes(modeOf(this.copy));
  }

  startQuery(query: AppQuery): void {
    const { copy, builder } = this;
    const { catalogue } = this.around;
    const app = readApp(copy, catalogue);
    const { read } = copy.make;
    const isSame = read !== null && 'query' in read && read.query === query.id;
    if (!query.pick && !query.ask) return void this.finish(setRead(copy, { query: query.id }, catalogue));
    if (!isSame) builder.change(setRead(copy, { query: query.id, ...(query.ask && { text: '' }) }, catalogue));
    if (query.pick && app) {
      this.startPick(app, query.pick, 'read');
      this.set({ query });
    } else this.go('ask', { query, words: isSame ? (read.text ?? '') : '' });
  }

  useAsked(): void {
    const { query, words } = this.state;
    if (!words.trim()) return void this.set({ invalid: 'words' });
    if (query) this.finish(setRead(this.copy, { query: query.id, text: words.trim() }, this.around.catalogue));
  }

  /** Takes the user's words for what is read. If that is exact items, the words become a search, once and now. */
  async useDescribe(): Promise<void> {
    const { copy, around, state } = this;
    const words = state.words.trim();
    if (state.isBusy) return;
    if (!words) return this.set({ invalid: 'words' });
    const app = readApp(copy, around.catalogue);
    if (!this.isExact || !app) return this.finish(setRead(copy, words, around.catalogue));
    this.set({ isBusy: true, error: '', invalid: '' });
    const number = ++this.conversions;
    const isHere = () => number === this.conversions && this.state.isBusy && this.state.pane === 'describe';
    try {
      const { read } = await around.call('listfromwords', { app: app.id, text: words });
      if (isHere() && readApp(this.copy, around.catalogue)?.id === app.id) this.finish(setRead(this.copy, read, around.catalogue));
    } catch (error) {
      if (isHere()) this.set({ isBusy: false, error: problemText(error) || 'That did not work. Try saying it another way.' });
    }
  }

  // The last step

  useAction(): void {
    const { step } = this.state;
    const app = this.around.catalogue.apps.find(({ id }) => id === step?.app);
    const action = app?.actions.find(({ id }) => id === step?.action);
    if (!step || !app) return;
    const open = action?.fields.find(({ key, required }) => required && !String(step.config[key] ?? '').trim());
    if (open) return void this.set({ invalid: open.key });
    this.finish({ ...this.copy, then: step });
    if (app.connected === false) this.around.connect?.(app, false);
  }
}
