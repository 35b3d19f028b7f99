import { readRows } from '#common/utils/csv.ts';
import type { Seed } from '#contract/powerups/tree-diagram.ts';
import { type ImportedTree, TreeImportProblem } from './imported.ts';
import { withWholeNames } from './whole-names.ts';

/** What a column may be called, in lower case. */
const HEADERS = {
  name: [
    'name',
    'full name',
    'employee',
    'employee name',
    'person',
    'task',
    'task name',
    'work item',
    'item',
    'activity',
    'deliverable',
    'page',
    'page name',
    'node',
  ],
  manager: [
    'manager',
    'manager id',
    'manager name',
    'line manager',
    'reports to',
    'supervisor',
    'boss',
    'parent',
    'parent id',
    'parent name',
  ],
  role: ['role', 'title', 'job title', 'position', 'job'],
  department: ['department', 'team', 'division', 'unit'],
  id: ['id', 'employee id', 'person id', 'email', 'e-mail', 'number'],
  wbs: ['wbs', 'wbs code', 'outline', 'outline number', 'outline code'],
  /** How deep a row lies, which planning programs write in place of a code. */
  level: ['outline level', 'level', 'indent', 'indent level', 'depth'],
  owner: ['owner', 'responsible', 'assignee', 'assigned to'],
  url: ['url', 'address', 'link', 'path'],
  status: ['status', 'state'],
  note: ['note', 'notes', 'description', 'comment'],
} as const;

type Meaning = keyof typeof HEADERS;
type Row = readonly string[];

/** Columns are compared with each other. No list of people or tasks has more that say who stands where. */
const mostColumns = 100;

/** An outline code such as 1.2.3; a date is none. */
const WBS_PATTERN = /^\d{1,3}(\.\d{1,3})*\.?$/;

const findColumn = (header: Row, meaning: Meaning): number =>
  header.findIndex((cell) => (HEADERS[meaning] as readonly string[]).includes(cell));

const meanings = ['name', 'manager', 'role', 'department', 'id', 'wbs', 'owner'] as const;
const headerWords = new Set<string>(meanings.flatMap((meaning) => HEADERS[meaning]));
const rolesOfPeople = new Set(['manager', 'line manager', 'supervisor', 'boss', 'owner']);

/** Whether a row names the columns. A single word that is also a role, as in "Ada,Manager", may be somebody's. */
export const looksLikeHeader = (row: Row): boolean => {
  const named = row.map((cell) => cell.trim().toLowerCase()).filter((cell) => headerWords.has(cell));
  return named.length > 1 || named.some((cell) => !rolesOfPeople.has(cell));
};

/** The index of the column that holds outline codes; -1 where there is none. */
export function findWbsColumn(header: Row, rows: readonly Row[]): number {
  const named = findColumn(header, 'wbs');
  return (rows[0] ?? []).findIndex((_, column) => {
    const codes = rows.map((row) => (row[column] ?? '').trim()).filter((cell) => WBS_PATTERN.test(cell));
    return codes.length >= rows.length * 0.6 && (column === named || codes.some((code) => /\.\d/.test(code)));
  });
}

/** A work breakdown where a column has outline codes or levels, else people with their managers. `title` names a root that the table lacks. */
export function parseTreeTable(text: string, title = ''): ImportedTree {
  const given = readRows(text)
    .map((row) => row.slice(0, mostColumns).map((cell) => cell.trim()))
    .filter((row) => row.some(Boolean));
  const people = withWholeNames(given);
  const table = people ?? given;
  const [first = []] = table;
  if (table.length < 2) throw new TreeImportProblem('This table needs at least two rows to build a hierarchy.');
  const hasHeader = looksLikeHeader(first) || isNobody(table);
  const header = hasHeader ? first.map((cell) => cell.toLowerCase()) : [];
  const rows = hasHeader ? table.slice(1) : table;
  const column = findWbsColumn(header, rows);
  if (column >= 0) return buildWbs(header, rows, column, title);
  const level = findColumn(header, 'level');
  const isDeep = level >= 0 && rows.every((row) => /^\d{1,2}$/.test(row[level] ?? '')) && findLeads(rows).manager < 0;
  return isDeep ? buildLevels(header, rows, level, title) : buildOrg(header, rows, title, people !== undefined);
}

const key = (text = '') => text.trim().toLowerCase();

/** The column that names others of the table, and the one in which these stand: their names or ids. -1 where none does. */
function findLeads(rows: readonly Row[]): { manager: number; named: number } {
  const columns = Array.from({ length: Math.max(...rows.map((row) => row.length)) }, (_, column) => column);
  const cells = columns.map((column) => rows.map((row) => key(row[column])));
  // Short numbers rather say how important something is.
  const leadsIn = cells.map((column) => column.filter((cell) => cell && !/^\d{1,2}$/.test(cell)));
  const counts = leadsIn.map((leads) => new Set(leads).size);
  let best = { manager: -1, named: -1, share: 0.49 };
  for (const named of columns) {
    const known = new Set(cells[named]);
    // Names and ids tell rows apart, as teams and towns do not.
    if (known.size < rows.length * 0.8) continue;
    for (const manager of columns) {
      const { [manager]: leads = [] } = leadsIn;
      const share = leads.filter((cell) => known.has(cell)).length / Math.max(1, leads.length);
      if (manager !== named && (counts[manager] ?? 0) < rows.length && share > best.share) best = { manager, named, share };
    }
  }
  return best;
}

/** Whether the first row names columns, in whatever language: nobody is called so, and it is led by nobody of the others. */
function isNobody([first = [], ...rows]: readonly Row[]): boolean {
  const { manager, named } = findLeads(rows);
  if (manager < 0 || !first[manager]) return false;
  const isLead = rows.some((row) => key(row[manager]) === key(first[named]));
  return !isLead && !rows.some((row) => key(row[named]) === key(first[manager]) || key(row[manager]) === key(first[manager]));
}

interface Entry {
  readonly seed: Seed & { children: Seed[] };
  readonly row: Row;
  parent?: Entry | undefined;
  /** Somebody above: the parent, or who stands above that. */
  top?: Entry;
}

/** The fields of a row under the names of its header. */
function entryOf(header: Row, row: Row, nameColumn: number, others: Partial<Record<Meaning, number>> = {}): Entry {
  const fields = (['role', 'department', 'owner', 'url', 'status', 'note'] as const).flatMap((meaning) => {
    const column = others[meaning] ?? findColumn(header, meaning);
    const value = column !== nameColumn && row[column];
    return value ? [[meaning, meaning === 'status' ? value.toLowerCase() : value]] : [];
  });
  const name = row[nameColumn] || row.find(Boolean) || '';
  return { row, seed: { name: name.replace(/\s+/g, ' '), ...Object.fromEntries(fields), children: [] } };
}

function buildWbs(header: Row, rows: readonly Row[], column: number, title: string): ImportedTree {
  const named = findColumn(header, 'name');
  const isText = (row: Row, index: number) => index !== column && /\p{L}/u.test(row[index] ?? '');
  const first = rows[0]?.findIndex((_, index) => rows.some((row) => isText(row, index)) && index !== column) ?? 0;
  const byCode = new Map<string, Entry>();
  let last: Entry | undefined;
  const entries = rows.map((row) => {
    const entry = entryOf(header, row, named >= 0 ? named : Math.max(0, first));
    const written = WBS_PATTERN.test(row[column] ?? '') ? (row[column] ?? '').replace(/\.$/, '') : '';
    if (!written) return Object.assign(entry, { parent: last });
    // A phase may be called 1.0, with its tasks 1.1 and 1.2.
    const phase = written.replace(/(\.0+)+$/, '');
    const code = byCode.has(phase) ? written : phase;
    if (!byCode.has(code)) byCode.set(code, entry);
    last = entry;
    return Object.assign(entry, { code });
  });
  for (const entry of entries) {
    if (!('code' in entry)) continue;
    const parts = String(entry.code).split('.');
    while (!entry.parent && parts.pop() !== undefined && parts.length > 0) entry.parent = byCode.get(parts.join('.'));
    const whole = byCode.get('0');
    if (!entry.parent && entry !== whole) entry.parent = whole;
  }
  return { root: treeOf(entries, title || 'Project'), flavor: 'wbs' };
}

/** Each row lies below the last one that is less deep. */
function buildLevels(header: Row, rows: readonly Row[], level: number, title: string): ImportedTree {
  const nameColumn = nameColumnOf(header, rows, [level]);
  const above: { depth: number; entry: Entry }[] = [];
  const entries = rows.map((row) => {
    const depth = Number(row[level]);
    while (above.length > 0 && (above.at(-1)?.depth ?? 0) >= depth) above.pop();
    const entry: Entry = { ...entryOf(header, row, nameColumn), parent: above.at(-1)?.entry };
    above.push({ depth, entry });
    return entry;
  });
  return { root: treeOf(entries, title || 'Project'), flavor: 'wbs' };
}

/** The column that is called so, or else the first one with words. */
function nameColumnOf(header: Row, rows: readonly Row[], others: readonly number[]): number {
  const named = findColumn(header, 'name');
  if (named >= 0) return named;
  const isWritten = (column: number) => rows.filter((row) => /\p{L}/u.test(row[column] ?? '')).length > rows.length / 2;
  const width = Math.max(...rows.map((row) => row.length));
  return Math.max(
    0,
    Array.from({ length: width }, (_, column) => column).findIndex((column) => !others.includes(column) && isWritten(column)),
  );
}

/** With `hasPeople` all names are those of people, whom others may call by one of them. */
function buildOrg(header: Row, rows: readonly Row[], title: string, hasPeople: boolean): ImportedTree {
  const leads = findLeads(rows);
  const called = findColumn(header, 'manager');
  const managerColumn = called >= 0 ? called : leads.manager;
  const idColumn = findColumn(header, 'id') >= 0 ? findColumn(header, 'id') : isNumbered(rows, leads.named) ? leads.named : -1;
  const nameColumn = nameColumnOf(header, rows, [managerColumn, idColumn]);
  const role = header.length > 0 ? undefined : rows[0]?.findIndex((_, column) => ![nameColumn, managerColumn, idColumn].includes(column));
  const entries = rows.map((row) => entryOf(header, row, nameColumn, role === undefined ? {} : { role }));

  const listed = (keyOf: (entry: Entry) => string) => {
    const groups = new Map<string, Entry[]>();
    for (const entry of entries) {
      const group = groups.get(keyOf(entry));
      if (group) group.push(entry);
      else groups.set(keyOf(entry), [entry]);
    }
    return groups;
  };
  const [byId, byName] = [listed(({ row }) => key(row[idColumn])), listed(({ seed }) => key(seed.name))];
  /** Nobody where several are called so. */
  const byOneName = new Map<string, Entry | undefined>();
  const noteNames = (entry: Entry) => {
    for (const name of hasPeople ? new Set(key(entry.seed.name).split(' ')) : [])
      byOneName.set(name, byOneName.has(name) ? undefined : entry);
  };
  for (const entry of entries) noteNames(entry);
  const find = (manager: string, entry: Entry) => {
    const isOther = (each: Entry) => each !== entry;
    const named = (idColumn >= 0 ? byId.get(manager)?.find(isOther) : undefined) ?? byName.get(manager)?.find(isOther);
    return named ?? byOneName.get(manager);
  };
  for (const entry of [...entries]) {
    const manager = entry.row[managerColumn] ?? '';
    const isID = idColumn >= 0 && byId.has(key(manager));
    const isOwn = key(manager) === key(entry.row[isID ? idColumn : nameColumn]);
    if (!manager || isOwn) continue;
    let head = find(key(manager), entry);
    // Somebody who leads others, but has no row.
    if (!head) {
      head = { row: [], seed: { name: manager, children: [] } };
      entries.push(head);
      noteNames(head);
      byName.set(key(manager), [head]);
    }
    // Nobody leads whoever leads them.
    if (topOf(head) === entry) continue;
    entry.parent = head;
    entry.top = head;
  }
  const isSite = findColumn(header, 'url') >= 0 && findColumn(header, 'role') < 0;
  return { root: treeOf(entries, title || 'Organisation'), flavor: isSite ? 'sitemap' : 'orgchart' };
}

const isNumbered = (rows: readonly Row[], column: number) => rows.every((row) => /^[\w-]*\d[\w-]*$/.test(row[column] ?? ''));

/** Who stands above all others there by now. Whoever is passed on the way remembers it, as chains may be long. */
function topOf(entry: Entry): Entry {
  let at = entry;
  while (at.top) {
    at.top = at.top.top ?? at.top;
    at = at.top;
  }
  return at;
}

/** The only one without a parent is the root; several get one. */
function treeOf(entries: readonly Entry[], title: string): Seed {
  const tops = entries.filter((entry) => !entry.parent);
  for (const { parent, seed } of entries) parent?.seed.children.push(seed);
  const [only, other] = tops;
  return only && !other ? only.seed : { name: title, children: tops.map(({ seed }) => seed) };
}
