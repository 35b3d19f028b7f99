/** A changed markdown text with its numbered lists in order, where they were before: what moves to the top would begin with its old number. */
export function numberAnew(changed: string, before: string): string {
  const starts = new Map(
    numberedLists(before.split('\n'))
      .filter((items) => items.every(({ number }, index) => number === (items[0]?.number ?? 0) + index))
      .flatMap((items) => items.map(({ text }) => [text, items[0]?.number ?? 1])),
  );
  const lines = changed.split('\n');
  for (const items of numberedLists(lines)) {
    if (!items.some(({ text }) => starts.has(text))) continue;
    const start = Math.min(...items.map(({ text, number }) => starts.get(text) ?? number));
    for (const [index, { at, text }] of items.entries()) lines[at] = text.replace(/\d+/, String(start + index));
  }
  return lines.join('\n');
}

interface Item {
  readonly at: number;
  readonly text: string;
  readonly number: number;
}

/** The items of each numbered list. What is indented more belongs to the item above it. */
function numberedLists(lines: readonly string[]): readonly (readonly Item[])[] {
  const lists: Item[][] = [];
  let open: { readonly depth: number; readonly items: Item[] }[] = [];
  let isCode = false;
  for (const [at, text] of lines.entries()) {
    if (/^\s*(?:```|~~~)/.test(text)) isCode = !isCode;
    if (isCode || !text.trim()) continue;
    const depth = text.search(/\S/);
    const [, number] = /^\s*(\d{1,9})[.)]\s/.exec(text) ?? [];
    open = open.filter((list) => list.depth < depth || (list.depth === depth && number));
    if (!number) continue;
    const items = open.find((list) => list.depth === depth)?.items ?? [];
    if (items.length === 0) {
      lists.push(items);
      open.push({ depth, items });
    }
    items.push({ at, text, number: Number(number) });
  }
  return lists;
}
