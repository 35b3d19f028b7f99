import type { Seed } from '#contract/powerups/tree-diagram.ts';
import { parseDelimited } from '../../csv.ts';
import { type Imported, ImportProblem } from './imported.ts';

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
  manager: ['manager', 'manager id', 'manager name', 'reports to', 'supervisor', 'boss', 'parent', 'parent id', 'parent name'],
  role: ['role', 'title', 'job title', 'position', 'job'],
  department: ['department', 'team', 'division', 'unit'],
  id: ['id', 'employee id', 'person id', 'email', 'e-mail', 'number'],
  wbs: ['wbs', 'wbs code', 'outline', 'outline number', 'outline code', 'outline level'],
  owner: ['owner', 'responsible', 'assignee', 'assigned to'],
  url: ['url', 'address', 'link', 'path'],
  status: ['status', 'state'],
  note: ['note', 'notes', 'description', 'comment'],
} as const;

type Meaning = keyof typeof HEADERS;
type Row = readonly string[];

/** An outline code such as 1.2.3; a date is none. */
const WBS_PATTERN = /^\d{1,3}(\.\d{1,3})*\.?$/;

const findColumn = (header: Row, meaning: Meaning): number =>
  header.findIndex((cell) => (HEADERS[meaning] as readonly string[]).includes(cell));

/** It names the column of names, or that of outline codes: any other word may be somebody's role. */
export const looksLikeHeader = (row: Row): boolean => {
  const cells = row.map((cell) => cell.trim().toLowerCase());
  return findColumn(cells, 'name') >= 0 || findColumn(cells, 'wbs') >= 0;
};

/** -1 where no column holds outline codes. */
export function findWbsColumn(header: Row, rows: readonly Row[]): number {
  const named = findColumn(header, 'wbs');
  return (rows[0] ?? []).findIndex((_, column) => {
    const codes = rows.map((row) => (row[column] ?? '').trim()).filter((cell) => WBS_PATTERN.test(cell));
    return codes.length >= rows.length * 0.6 && (column === named || codes.some((code) => /\.\d/.test(code)));
  });
}

/** A work breakdown where a column has outline codes, else people with their managers. `title` names a root that the table lacks. */
export function parseTable(text: string, title = ''): Imported {
  const delimiter = text.split('\n', 1)[0]?.includes('\t') ? '\t' : ',';
  const table = parseDelimited(text, delimiter)
    // Our tables mark what a spreadsheet would run as a formula.
    .map((row) => row.map((cell) => cell.trim().replace(/^'(?=\s*[=+\-@])/, '')))
    .filter((row) => row.some(Boolean));
  const [first = []] = table;
  if (table.length < 2) throw new ImportProblem('This table needs at least two rows to build a hierarchy.');
  const hasHeader = looksLikeHeader(first);
  const header = hasHeader ? first.map((cell) => cell.toLowerCase()) : [];
  const rows = hasHeader ? table.slice(1) : table;
  const column = findWbsColumn(header, rows);
  return column < 0 ? buildOrg(header, rows, title) : buildWbs(header, rows, column, title);
}

interface Entry {
  readonly seed: Seed & { children: Seed[] };
  readonly row: Row;
  parent?: Entry | undefined;
}

/** The fields of a row under the names of its header. */
function entryOf(header: Row, row: Row, nameColumn: number, others: Partial<Record<Meaning, number>> = {}): Entry {
  const fields = (['role', 'department', 'owner', 'url', 'status', 'note'] as const).flatMap((meaning) => {
    const value = row[others[meaning] ?? findColumn(header, meaning)];
    return value ? [[meaning, meaning === 'status' ? value.toLowerCase() : value]] : [];
  });
  const name = row[nameColumn] || row.find(Boolean) || '';
  return { row, seed: { name: name.replace(/\s+/g, ' '), ...Object.fromEntries(fields), children: [] } };
}

function buildWbs(header: Row, rows: readonly Row[], column: number, title: string): Imported {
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

function buildOrg(header: Row, rows: readonly Row[], title: string): Imported {
  const nameColumn = Math.max(0, findColumn(header, 'name'));
  const idColumn = findColumn(header, 'id');
  const key = (text = '') => text.trim().toLowerCase();
  const names = new Set(rows.map((row) => key(row[nameColumn])));
  // Without a header the managers are found by their names.
  const isManagers = (column: number) =>
    column !== nameColumn && rows.filter((row) => names.has(key(row[column]))).length >= rows.length * 0.5;
  const width = Math.max(...rows.map((row) => row.length));
  const columns = Array.from({ length: width }, (_, column) => column);
  const managerColumn = header.length > 0 ? findColumn(header, 'manager') : (columns.find(isManagers) ?? -1);
  const role = header.length > 0 ? undefined : columns.find((column) => column !== nameColumn && column !== managerColumn);
  const entries = rows.map((row) => entryOf(header, row, nameColumn, role === undefined ? {} : { role }));

  const listed = (keyOf: (entry: Entry) => string) => {
    const groups = new Map<string, Entry[]>();
    for (const entry of entries) groups.set(keyOf(entry), [...(groups.get(keyOf(entry)) ?? []), entry]);
    return groups;
  };
  const [byId, byName] = [listed(({ row }) => key(row[idColumn])), listed(({ seed }) => key(seed.name))];
  const find = (manager: string, entry: Entry) =>
    [...((idColumn >= 0 && byId.get(manager)) || []), ...(byName.get(manager) ?? [])].find((each) => each !== entry);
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
      byName.set(key(manager), [head]);
    }
    entry.parent = isBeneath(head, entry) ? undefined : head;
  }
  const isSite = findColumn(header, 'url') >= 0 && findColumn(header, 'role') < 0;
  return { root: treeOf(entries, title || 'Organisation'), flavor: isSite ? 'sitemap' : 'orgchart' };
}

function isBeneath(entry: Entry, above: Entry): boolean {
  for (let at: Entry | undefined = entry; at; at = at.parent) if (at === above) return true;
  return false;
}

/** The only one without a parent is the root; several get one. */
function treeOf(entries: readonly Entry[], title: string): Seed {
  const tops = entries.filter((entry) => !entry.parent);
  for (const { parent, seed } of entries) parent?.seed.children.push(seed);
  const [only, other] = tops;
  return only && !other ? only.seed : { name: title, children: tops.map(({ seed }) => seed) };
}
