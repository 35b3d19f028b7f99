type Row = readonly string[];

const firstNames = ['first name', 'firstname', 'given name', 'forename', 'vorname', 'prénom', 'nombre', 'nome', 'voornaam'];
const lastNames = [
  'last name',
  'lastname',
  'surname',
  'family name',
  'nachname',
  'familienname',
  'nom',
  'apellido',
  'apellidos',
  'cognome',
  'achternaam',
];

const key = (text = '') => text.trim().toLowerCase();

/** How a cell calls somebody: "Byron, Ada" is Ada Byron. */
const inOrder = (name = '') => name.replace(/^([^,]+),\s*([^,]+)$/, '$2 $1');

type Parts = readonly [first: number, last: number];

/** Staff lists that have first and last names in two columns get one with both. Nothing for other tables. */
export function withWholeNames(table: readonly Row[]): Row[] | undefined {
  const width = Math.max(...table.map((row) => row.length));
  const rows = table.map((row) => Array.from({ length: width }, (_, column) => row[column] ?? ''));
  const named = namedParts(rows);
  const parts = named ?? partsInLeads(rows);
  if (!parts) return undefined;
  const people = peopleIn(rows, parts);
  return rows.map((row, index) => {
    const cells = row.map((cell) => (people.has(key(inOrder(cell))) ? inOrder(cell) : cell));
    const name = named && index === 0 ? 'Name' : wholeName(row, parts);
    return cells.with(Math.min(...parts), name).toSpliced(Math.max(...parts), 1);
  });
}

const wholeName = (row: Row, parts: Parts) =>
  parts
    .map((column) => row[column])
    .filter(Boolean)
    .join(' ');

const peopleIn = (rows: readonly Row[], parts: Parts) =>
  new Set(rows.filter((row) => parts.every((column) => row[column])).map((row) => key(wholeName(row, parts))));

function namedParts([header = [], ...rows]: readonly Row[]): Parts | undefined {
  const words = header.map(key);
  const find = (names: readonly string[]) => words.findIndex((word) => names.includes(word));
  const first = find(firstNames);
  if (first < 0) return undefined;
  // Beside a first name, "Name" may be the last one, or the whole.
  const isWhole = (column: number) =>
    rows.every((row) =>
      key(row[column])
        .split(/[\s,]+/)
        .includes(key(row[first])),
    );
  const last = [find(lastNames), words.indexOf('name')].find((column) => column >= 0 && column !== first && !isWhole(column));
  return last === undefined ? undefined : [first, last];
}

/** The two columns beside each other by which a third one calls people, in whatever language the table is. */
function partsInLeads(rows: readonly Row[]): Parts | undefined {
  const columns = (rows[0] ?? []).map((_, column) => column);
  const calls = columns.map((column) => rows.map((row) => key(inOrder(row[column]))).filter((cell) => cell.includes(' ')));
  const pairs = columns.slice(1).flatMap((column): Parts[] => [
    [column - 1, column],
    [column, column - 1],
  ]);
  return pairs.find((parts) => {
    const people = peopleIn(rows, parts);
    const isLead = (cells: readonly string[]) => 2 * cells.filter((cell) => people.has(cell)).length >= Math.max(1, cells.length);
    return calls.some((cells, column) => !parts.includes(column) && isLead(cells));
  });
}
