/*
 * Lists, finds, saves and deletes the templates that an automation can be started from. The
 * built-in ones come from a list in code, the others from the table automationTemplates, where
 * public rows and team rows are told apart by one column. Listing and finding both go through the
 * same per-tab query, so they agree on what a user may see. Saving strips an automation of its
 * author's choices and keeps the rest as JSON, which is spread into a template again when the row
 * is read. One check decides both who may delete a template and who sees it marked as their own.
 */
import { randomUUID } from 'node:crypto';
import type { AutomationFields } from '#contract/automations/calls.ts';
import type { SavedAutomation } from '#contract/automations/record.ts';
import type { Template, TemplatePage } from '#contract/automations/templates.ts';
import { plainLetters } from '#contract/search.ts';
import type { Caller } from '../base/Caller.ts';
import { isStaff } from '../managers/packs/Store.ts';
import { TeamMembers } from '../managers/sharing/TeamMembers.ts';
import { Refusal } from '../Refusal.ts';
import type { Service } from '../Service.ts';
import type { UserRow } from '../store/Accounts.ts';
import { Apps } from './apps.ts';
import { ownTemplates } from './own-templates.ts';

type TemplateFields = AutomationFields<'savetemplate'>;

interface Row {
  readonly id: string;
  readonly company: string;
  /**
   * 1 or 0; it decides the tab, and by which rule the row may be deleted.
   */
  readonly isPublic: number;
  /**
   * A username. Without one, or when its account is gone, the template is shown with an empty
   * maker.
   */
  readonly creator: string | null;
  readonly createDate: number;
  /** JSON of what a template says besides. */
  readonly record: string;
}

/** What automations can start from: ours, what somebody has published, and what a team keeps for itself. */
export class Templates {
  constructor(private readonly service: Service) {}

  /** A template for an app that is not here would lead nowhere. */
  get own(): readonly Template[] {
    const { connectors } = this.service.use(Apps);
    // A template that names no app passes, as there is nothing to look up.
    return ownTemplates.filter((template) => appsOf(template).every((id) => connectors.has(id)));
  }

  /** What is made from which source. */
  get fits(): { from: string; type: string }[] {
    return this.own.flatMap(({ when, sourceApp, make }) =>
      make.type ? { from: when.kind === 'quazel' ? 'quazel' : (sourceApp ?? ''), type: make.type } : [],
    );
  }

  get categories(): string[] {
    // Taken from the whole built-in list, even from templates whose app is absent, so what may be
    // published under a category does not depend on the connectors.
    return [...new Set(ownTemplates.map(({ category }) => category))];
  }

  page(user: UserRow, { tab, cat = '', app = '', q = '', sort, offset, limit }: AutomationFields<'templates'>): TemplatePage {
    // Both tabs are read whichever is shown, since the counts at the end give the size of each
    // before any search or filter.
    const all = { quazel: this.ofTab(user, 'quazel'), team: this.ofTab(user, 'team') };
    const words = plainLetters(q).split(/\s+/).filter(Boolean);
    const says = ({ name, description, category }: Template) => plainLetters(`${name} ${description} ${category}`);
    // Each word must occur somewhere, in any order and also inside a longer word. An empty search
    // has no words and lets everything through.
    const found = all[tab].filter((template) => words.every((word) => says(template).includes(word)));
    const inCategory = ({ category }: Template) => !cat || category === cat;
    const withApp = (template: Template) => !app || appsOf(template).includes(app);
    const shown = found.filter((template) => inCategory(template) && withApp(template));
    // Our own templates are listed in the order in which people like them, so only those of others move behind them.
    const sorted = sort === 'popular' ? shown.toSorted((one, other) => Number(Boolean(one.by)) - Number(Boolean(other.by))) : shown;
    const { connectors } = this.service.use(Apps);
    // Each list of choices leaves out its own filter. If a search finds 3 templates in one
    // category and 2 in another, picking the first gives a total of 3, while the categories still
    // say 3 and 2. The total is that of all pages, not of the slice.
    return {
      templates: sorted.slice(offset, offset + limit),
      total: shown.length,
      cats: counted(found.filter(withApp).map(({ category }) => category)),
      apps: counted(found.filter(inCategory).flatMap(appsOf)).map(({ id, n }) => ({ id, n, name: connectors.get(id)?.app.name ?? id })),
      counts: { quazel: all.quazel.length, team: all.team.length },
    };
  }

  find(user: UserRow, id: string): Template | null {
    // The id of another team's template gives null, just as an unknown one does.
    return [...this.ofTab(user, 'quazel'), ...this.ofTab(user, 'team')].find((template) => template.id === id) ?? null;
  }

  /** Saves an automation as a template. Only staff publish one, as everybody sees it then. */
  save(
    { user, service }: Caller,
    automation: SavedAutomation,
    { name, description, category, public: isPublic, look }: TemplateFields,
  ): string {
    if (isPublic && !isStaff(user)) throw new Refusal('Only who looks after Quazel’s templates can publish one.');
    if (isPublic && !description.trim()) throw new Refusal('Say what it does.');
    if (isPublic && !this.categories.includes(category)) throw new Refusal('Pick a category.');
    const id = randomUUID();
    const { boardId, spaceid } = automation.in;
    // The board that the automation writes to decides, then its space. With neither, teamAt gets
    // undefined.
    const company = service.projects.find(user, boardId)?.company ?? service.spaces.find(user, spaceid)?.clientid;
    const record = { name, description: description.trim(), category: isPublic ? category : '', look, ...withoutPicks(automation) };
    this.service.database.run(
      'INSERT INTO automationTemplates (id, company, isPublic, creator, createDate, record) VALUES (?, ?, ?, ?, ?, ?)',
      id,
      service.use(TeamMembers).teamAt(user, company),
      Number(isPublic),
      user.username,
      Date.now(),
      JSON.stringify(record),
    );
    return id;
  }

  delete({ user }: Caller, id: string): void {
    const { database } = this.service;
    const row = database.get<Row>('SELECT * FROM automationTemplates WHERE id = ?', id);
    // A missing row and a forbidden one get the same answer. Built-in templates have no row, so
    // they end here too.
    if (!row || !this.mayDelete(user, row)) throw new Refusal('Only who has saved this template can delete it.');
    database.run('DELETE FROM automationTemplates WHERE id = ?', id);
  }

  /** A team looks after what its members have left behind. */
  private mayDelete(user: UserRow, row: Row): boolean {
    return row.isPublic ? row.creator === user.username : this.service.use(TeamMembers).looksAfter(user, row);
  }

  private ofTab(user: UserRow, tab: 'quazel' | 'team'): Template[] {
    const condition = tab === 'quazel' ? 'isPublic = 1' : 'isPublic = 0 AND company IN (SELECT value FROM json_each($teams))';
    // The teams travel as one JSON array, so a single placeholder holds any number of them, and an
    // empty array matches no row.
    const rows = this.service.database.all<Row>(
      `SELECT * FROM automationTemplates WHERE ${condition} ORDER BY rowid DESC`,
      tab === 'quazel' ? {} : { teams: JSON.stringify(this.service.use(TeamMembers).teamsOf(user)) },
    );
    const saved = rows.map((row) => this.toTemplate(row, user, tab));
    return tab === 'quazel' ? [...this.own, ...saved] : saved;
  }

  private toTemplate(row: Row, user: UserRow, scope: Template['scope']): Template {
    const { id, creator, createDate, record } = row;
    const maker = creator ? this.service.accounts.find(creator) : undefined;
    // The stored JSON is spread first, so that the fields from the row win over any of the same
    // name in it.
    return {
      ...JSON.parse(record),
      id,
      scope,
      savedAt: new Date(createDate).toISOString(),
      by: `${maker?.firstName ?? ''} ${maker?.lastName ?? ''}`.trim(),
      ...(this.mayDelete(user, row) && { mine: true }),
    };
  }
}

/** Kinds, times and instructions stay. The things, words, addresses and places that its author has picked are nobody else's. */
function withoutPicks({
  when,
  sourceApp,
  make,
  in: place,
  then,
}: SavedAutomation): Pick<Template, 'when' | 'sourceApp' | 'make' | 'in' | 'then'> {
  const { type, title, prompt, filter, noun, read, readBy, build, place: mapping } = make;
  // A read with a query keeps that and a count other than 0; its other fields are dropped.
  const query = read && 'query' in read ? { query: read.query, ...(read.count && { count: read.count }) } : read;
  // Objects are rebuilt field by field, so a field added to an app trigger, to make or to the last
  // step stays out of templates until it is named here. The config of the last step is left out
  // this way.
  return {
    when: when.kind === 'app' ? { kind: 'app', app: when.app, event: when.event } : when,
    sourceApp,
    make: {
      type,
      title,
      prompt,
      filter,
      source: '',
      read: query,
      ...(noun && { noun }),
      ...(readBy && { readBy }),
      ...(build && mapping && { build, place: { fields: withoutColumns(mapping.fields) } }),
    },
    in: place.mode.startsWith('event') ? { mode: place.mode } : null,
    then: then && { app: then.app, action: then.action },
  };
}

/** The fields without those that are filled from a column of the author's own database. */
const withoutColumns = (fields: Readonly<Record<string, string>>) =>
  Object.fromEntries(Object.entries(fields).filter(([, path]) => !path.startsWith('column:')));

/** The one it reads, and the one it sends to. */
const appsOf = ({ sourceApp, then }: Template): string[] => [...new Set([sourceApp, then?.app].filter((id) => typeof id === 'string'))];

function counted(ids: readonly string[]): { id: string; n: number }[] {
  const counts = new Map<string, number>();
  // Empty ids are skipped, such as the category of a team template: a, b, a and an empty one give
  // 2 for a and 1 for b, in the order first met.
  for (const id of ids) if (id) counts.set(id, (counts.get(id) ?? 0) + 1);
  return Array.from(counts, ([id, n]) => ({ id, n }));
}
