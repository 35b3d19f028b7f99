import type { Diagram, DiagramLink, DiagramNode } from '#contract/diagram.ts';
import type { ContentLines } from '../writer.ts';
import { WrongForm } from './lines.ts';
import { marked, unmarked } from './parts.ts';

// The tables of a database as numbered lines: "# bikes", then its columns, "id: integer", "shop_id: integer -> shops".

interface Column {
  readonly name: string;
  readonly type: string;
  /** The key of the table whose rows it names. */
  readonly to: string | undefined;
  /** The key of its own table, and its place there; nothing for a new one. */
  readonly at?: string;
}

export function linesOfTables({ title, nodeDataArray: tables, linkDataArray: links }: Diagram): ContentLines {
  const nameOf = (key: string | undefined) => marked(tables.find((table) => table.key === key)?.text);
  return {
    title,
    lines: tables.flatMap((table) => [
      { text: `# ${marked(table.text)}`, of: table },
      ...(table.columns ?? []).map(({ name, type }, index) => {
        const to = links.find(({ from, text }) => from === table.key && text === name)?.to;
        const text = `${marked(name)}: ${marked(type)}${to === undefined ? '' : ` -> ${nameOf(to)}`}`;
        return { text, of: { name, type, to, at: `${table.key} ${index}` } satisfies Column };
      }),
    ]),
  };
}

export function tablesOfLines({ title, lines }: ContentLines, before: Diagram): Diagram {
  const idOf = (of: unknown) => (isTable(of) ? `table ${of.key}` : (of as Column | undefined)?.at);
  const unchanged = new Map(linesOfTables(before).lines.map(({ text, of }) => [idOf(of), text]));
  const tables: (Omit<DiagramNode, 'columns'> & { readonly columns: (Column & { readonly isSame?: boolean })[] })[] = [];
  for (const [index, { text, of }] of lines.entries()) {
    const isSame = of !== undefined && unchanged.get(idOf(of)) === text;
    const known = isTable(of) ? of : undefined;
    if (known || (!of && text.startsWith('#')))
      tables.push({
        key: `new ${index + 1}`,
        ...known,
        text: isSame && known ? known.text : unmarked(text.replace(/^#\s*/, '')),
        columns: [],
      });
    else tables.at(-1)?.columns.push(isSame ? { ...(of as Column), isSame } : readColumn(text));
  }
  const keys = new Map([...before.nodeDataArray, ...tables].flatMap(({ key, text }) => [[text.toLowerCase(), key] as const]));
  const standing = new Set(tables.map(({ key }) => key));
  const columnsOf = (from: string) => tables.find(({ key }) => key === from)?.columns ?? [];
  const hadColumn = ({ from, text }: DiagramLink) =>
    before.nodeDataArray.some(({ key, columns = [] }) => key === from && columns.some(({ name }) => name === text));
  // What belongs to no column stays, and so does that of an untouched one.
  const kept = before.linkDataArray.filter(
    (link) =>
      standing.has(link.from) &&
      standing.has(link.to) &&
      (!hadColumn(link) || columnsOf(link.from).some(({ name, isSame }) => isSame && name === link.text)),
  );
  const added = tables.flatMap(({ key: from, columns }) =>
    columns.flatMap(({ name, to = '', isSame }): DiagramLink[] => {
      const key = standing.has(to) ? to : keys.get(to.toLowerCase());
      if (to && !isSame && (key === undefined || !standing.has(key))) throw new WrongForm(`There is no table “${to}”.`);
      const isThere = isSame && kept.some((link) => link.from === from && link.text === name);
      return key !== undefined && standing.has(key) && !isThere ? [{ from, to: key, text: name }] : [];
    }),
  );
  const nodeDataArray = tables.map(({ columns, ...table }) => ({
    ...table,
    ...((columns.length > 0 || table.key.startsWith('new ')) && { columns: columns.map(({ name, type }) => ({ name, type })) }),
  }));
  return { ...before, title, nodeDataArray, linkDataArray: [...kept, ...added] };
}

const isTable = (of: unknown): of is DiagramNode => of !== undefined && 'key' in Object(of);

/** Long runs of blanks or dashes would take the expression minutes. */
function readColumn(text: string): Column {
  const line = text.trim().replaceAll(/\s+/g, ' ');
  const [, name = line, type = 'text', to] = /^(\S[^:]*?) ?(?:: ?(\S.*?))? ?(?:-{1,9}> ?(\S.*))?$/.exec(line) ?? [];
  return { name: unmarked(name), type: unmarked(type), to: to && unmarked(to) };
}
