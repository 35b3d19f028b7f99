import type { Diagram, DiagramLink, DiagramNode } from '#contract/diagram.ts';
import type { Lines } from './writer.ts';

// The tables of a database as numbered lines: "# bikes", then its columns, "id: integer", "shop_id: integer -> shops".

interface Column {
  readonly name: string;
  readonly type: string;
  /** The key of the table whose rows it names. */
  readonly to: string | undefined;
}

export function linesOfTables({ title, nodeDataArray: tables, linkDataArray: links }: Diagram): Lines {
  const nameOf = (key: string | undefined) => tables.find((table) => table.key === key)?.text;
  return {
    title,
    lines: tables.flatMap((table) => [
      { text: `# ${table.text}`, of: table },
      ...(table.columns ?? []).map(({ name, type }) => {
        const to = links.find(({ from, text }) => from === table.key && text === name)?.to;
        return { text: `${name}: ${type}${to === undefined ? '' : ` -> ${nameOf(to)}`}`, of: { name, type, to } satisfies Column };
      }),
    ]),
  };
}

export function tablesOfLines({ title, lines }: Lines, before: Diagram): Diagram {
  const unchanged = new Map(linesOfTables(before).lines.map(({ text, of }) => [of, text]));
  const tables: (Omit<DiagramNode, 'columns'> & { readonly columns: Column[] })[] = [];
  for (const [index, { text, of }] of lines.entries()) {
    const isTable = of ? 'key' in Object(of) : text.startsWith('#');
    if (isTable) tables.push({ key: `new ${index + 1}`, ...Object(of), text: text.replace(/^#\s*/, ''), columns: [] });
    else tables.at(-1)?.columns.push(of && unchanged.get(of) === text ? (of as Column) : readColumn(text));
  }
  const keys = new Map([...before.nodeDataArray, ...tables].flatMap(({ key, text }) => [[text.toLowerCase(), key] as const]));
  const standing = new Set(tables.map(({ key }) => key));
  const linkDataArray = tables.flatMap(({ key: from, columns }) =>
    columns.flatMap(({ name, to = '' }): DiagramLink[] => {
      const key = standing.has(to) ? to : keys.get(to.toLowerCase());
      return key !== undefined && standing.has(key) ? [{ from, to: key, text: name }] : [];
    }),
  );
  const nodeDataArray = tables.map(({ columns, ...table }) => ({ ...table, columns: columns.map(({ name, type }) => ({ name, type })) }));
  return { ...before, title, nodeDataArray, linkDataArray };
}

function readColumn(line: string): Column {
  const [, name = line, type = 'text', to] = /^(\S[^:]*?)\s*(?::\s*(\S.*?))?\s*(?:-+>\s*(\S.*))?$/.exec(line) ?? [];
  return { name, type, to };
}
