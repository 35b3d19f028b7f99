/** The name of each column, and its value for a row. */
export type Columns<Row> = Readonly<Record<string, (row: Row) => string | null | undefined>>;

/** A line of names, then a line for each row. */
export function writeCSV<Row>(columns: Columns<Row>, rows: readonly Row[]): string {
  const lines = [Object.keys(columns), ...rows.map((row) => Object.values(columns).map((value) => value(row) ?? ''))];
  return lines.map((fields) => fields.map(escapeCSV).join()).join('\r\n');
}

/** A number or a phone number begins like a formula, and has nothing to run. */
const plainNumber = /^[+-]?[\d\s.,()%]+(e[+-]?\d+)?$/i;

/** One field, whatever the text holds, and none that a spreadsheet would run as a formula. */
export function escapeCSV(text: string): string {
  const harmless = /^(\s*[=+\-@]|[\t\r])/.test(text) && !plainNumber.test(text) ? `'${text}` : text;
  return /[",;\r\n]/.test(harmless) ? `"${harmless.replaceAll('"', '""')}"` : harmless;
}
