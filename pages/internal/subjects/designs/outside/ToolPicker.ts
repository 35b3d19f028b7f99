import { QZ_ThirdPartyManager } from '#common/managers.ts';
import { problemText } from '#common/problems.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import type { QZ_Atelion } from '#common/records/QZ_Atelion.ts';
import { guidGenerator } from '#common/utils/ids.ts';
import { notice } from '#common/widgets/notice.ts';
import { type OutsideItem, outsideIdOf } from '#contract/records/OutsideItem.ts';
import { matchesSearch } from '#contract/search.ts';
import { logs } from '../../workspaces/attempt.ts';
import type { PickableTool, Setup } from './tools.ts';

const user = QZ_UserSession.getUser();
/** How many items of a listing are drawn at a time. */
const portion = 200;

/** The picker of an outside tool for a workspace: its set-up, its listing and what is ticked there. */
export class ToolPicker {
  /** The form while it shows. A token that the service keeps appears as its stand-in. */
  form?: Setup;
  /** The form was opened from the listing. */
  returnsToListing = false;
  isBusy = false;
  problem = '';
  /** Names by their ids, in order. */
  sources = new Map<string, string>();
  source = '';
  type: string;
  search = '';
  isCut = false;
  /** The ticked items of the present listing: another one starts with none. */
  readonly ticked = new Map<string, OutsideItem>();

  private items: OutsideItem[] = [];
  private setup?: Setup;
  private configId = guidGenerator();
  private turn = 0;
  private room = portion;

  constructor(
    readonly tool: PickableTool,
    private readonly space: QZ_Atelion,
    readonly redraw: () => void,
  ) {
    this.type = Object.keys(tool.types)[0] ?? '';
  }

  /** The beginning of what is found: a listing grows as the user scrolls. */
  get shown(): { items: OutsideItem[]; hasMore: boolean } {
    let { room } = this;
    const take = (item: OutsideItem): OutsideItem[] => {
      if (room-- <= 0) return [];
      // A group without any of its items would look empty.
      if (room === 0 && item.children?.length) room++;
      return [{ ...item, children: item.children?.flatMap(take) }];
    };
    return { items: this.found.flatMap(take), hasMore: room < 0 };
  }

  showMore(): void {
    this.room += portion;
    this.redraw();
  }

  searchHandler(search: string): void {
    this.search = search;
    this.room = portion;
    this.redraw();
  }

  /** What the search admits; in a tree with the way that leads there. */
  private get found(): OutsideItem[] {
    const term = this.search.trim();
    const matches = ({ name }: OutsideItem) => matchesSearch(name, term);
    if (!term || this.tool.searchesGroups) return this.items.filter(matches);
    const narrow = (item: OutsideItem): OutsideItem[] => {
      const children = item.children?.flatMap(narrow);
      return children?.length || (item.options && matches(item)) ? [{ ...item, children }] : [];
    };
    return this.items.flatMap(narrow);
  }

  async openApp(): Promise<void> {
    const options = JSON.stringify(this.tool.id === 'figma' ? { getTeam: true } : {});
    const text = await this.ask(QZ_ThirdPartyManager.getConfigurationData(this.tool.id, this.space.id, user, options));
    // Without an answer nobody knows what is set up: an empty form would take its place.
    if (text === undefined) return;
    const { status, configId, message } = JSON.parse(text);
    if (status !== 'success') return this.showForm(false);
    const configuration = JSON.parse(message);
    this.configId = configId;
    this.setup = this.tool.read(configuration as never);
    if (configuration.isValidToken === false) return this.askForToken();
    this.form = undefined;
    this.sources = new Map(this.tool.sourcesOf?.(this.setup));
    await this.list({ source: [...this.sources.keys()][0] ?? '' });
  }

  /** What is set up is known, so that it can be listed and edited. */
  get isSetUp(): boolean {
    return this.setup !== undefined;
  }

  showForm(returnsToListing: boolean): void {
    const { token = '', rows = [] } = structuredClone(this.setup) ?? {};
    this.form = { token, rows: this.tool.row && rows.length === 0 ? [{}] : rows };
    this.returnsToListing = returnsToListing;
    if (returnsToListing) this.problem = '';
    this.redraw();
  }

  closeForm(): void {
    this.form = undefined;
    this.problem = '';
    this.redraw();
  }

  async addConfigurationData(form: Setup): Promise<void> {
    const { tool } = this;
    const fields = Object.keys(tool.row?.fields ?? {});
    const rows = form.rows.map((row) => Object.fromEntries(fields.map((field) => [field, row[field]?.trim() ?? ''])));
    const token = form.token.trim();
    if (tool.hasToken && !token) return this.refuse('Please enter your token.');
    if (rows.some((row) => Object.values(row).includes(''))) return this.refuse('Please fill in every field.');
    const data = JSON.stringify(tool.write({ token, rows }));
    const text = await this.ask(QZ_ThirdPartyManager.putConfigurationData(this.configId, tool.id, this.space.id, data, user));
    if (!text) return;
    const { status, message } = JSON.parse(text);
    await (status === 'success' ? this.openApp() : this.refuse(message));
  }

  async list(change: { source?: string; type?: string }): Promise<void> {
    Object.assign(this, change);
    this.items = [];
    this.isCut = false;
    this.room = portion;
    this.ticked.clear();
    if (this.tool.sourcesOf && !this.source) return this.redraw();
    const listing = await this.ask(QZ_ThirdPartyManager.listItems(user, this.space.id, this.tool.id, this.source, this.type));
    if (!listing) return;
    if (!listing.isTokenValid) return this.askForToken();
    this.items = listing.items;
    this.isCut = Boolean(listing.isCut);
    if (listing.sources) this.sources = new Map(Object.entries(listing.sources));
  }

  toggle(item: OutsideItem): void {
    this.redraw();
    if (this.ticked.delete(item.id)) return;
    const isSame = (category: string, options: string) => outsideIdOf(category, options) === item.id;
    const isExist = this.space.projects?.some((each) => each.projectType === 'thirdpartyapp' && isSame(each.category, each.options));
    if (isExist) notice('Project already exist in atelion.');
    else this.ticked.set(item.id, item);
  }

  async importSelectedProject(): Promise<void> {
    const { space, tool } = this;
    if (this.ticked.size === 0) return notice(tool.types[this.type]?.refusal ?? '');
    const items = [...this.ticked.values()].map(({ options = '' }) => options);
    const importing = QZ_ThirdPartyManager.importItems(user, space.id, tool.id, items).then(async (projects) => {
      logs().announceSpace('atelion_addthirdpartyapp', space, (await logs().getSpaceAudience(space)).ids, { projects });
      notice('Project imported successfully.', { icon: 'check' });
      this.ticked.clear();
    });
    await this.ask(importing);
  }

  private askForToken(): void {
    notice('Token access gets revoked, Please update your token.');
    // The user may be writing the new one already.
    if (!this.form) this.showForm(false);
  }

  private refuse(problem: string): void {
    this.problem = problem;
    this.redraw();
  }

  /** Nothing when it fails, and when something else has been asked meanwhile. */
  private async ask<Answer>(call: Promise<Answer>): Promise<Answer | undefined> {
    const turn = ++this.turn;
    this.isBusy = true;
    this.refuse('');
    const [outcome] = await Promise.allSettled([call]);
    if (turn !== this.turn) return undefined;
    this.isBusy = false;
    this.refuse(outcome.status === 'rejected' ? problemText(outcome.reason) : '');
    return outcome.status === 'fulfilled' ? outcome.value : undefined;
  }
}
