import type { Diagram, DiagramLink, DiagramNode } from '#contract/diagram.ts';
import { inOneLine } from './parts.ts';
import type { Lines } from './writer.ts';

// A flow chart as numbered lines. A step leads to the line below it, unless it says otherwise: "Is it paid? (Yes: 4, No: 2)", "Wait (then 2)",
// "Close the case (end)".

interface Way {
  readonly when: string;
  readonly to: string;
}

export function linesOfFlow({ title, nodeDataArray: nodes, linkDataArray: links }: Diagram): Lines {
  const numberOf = (key: string) => nodes.findIndex((node) => node.key === key) + 1;
  return {
    title,
    lines: nodes.map(({ key, text: words }, index) => {
      const text = inOneLine(words);
      const ways = waysFrom(key, links);
      const isPlain = isImplied(ways, nodes[index + 1]?.key);
      const told = ways
        .map(({ when, to }) => (when ? `${when.replaceAll(/[,:()]/g, ' ')}: ${numberOf(to)}` : `then ${numberOf(to)}`))
        .join(', ');
      return { text: isPlain ? text : `${text} (${told || 'end'})`, of: key };
    }),
  };
}

/** What was not touched leads where it did; a new step goes between the one before it and what followed that. */
export function flowOfLines({ title, lines }: Lines, before: Diagram): Diagram {
  const { nodeDataArray: nodes, linkDataArray: links } = before;
  const unchanged = new Map(linesOfFlow(before).lines.map(({ text, of }) => [of, text]));
  const rows = lines.map(({ text, of }, index): Row => {
    const known = nodes.find(({ key }) => key === of);
    const step = { key: String(of ?? `new ${index + 1}`), isNew: of === undefined, known };
    return known && unchanged.get(of) === text ? { ...step, text: known.text } : { ...step, ...splitWays(text) };
  });
  /** The way past steps that are gone. */
  const standing = (key: string | undefined, seen = new Set<string>()): string | undefined => {
    if (key === undefined || seen.has(key)) return undefined;
    return rows.some((row) => row.key === key) ? key : standing(waysFrom(key, links)[0]?.to, seen.add(key));
  };
  const reaching = (ways: readonly { readonly when: string; readonly to: string | undefined }[]): Way[] =>
    ways.flatMap(({ when, to }) => {
      const target = standing(to);
      return target === undefined ? [] : [{ when, to: target }];
    });
  const ways = rows.map(({ key, told }, index): Way[] => {
    const next = rows[index + 1]?.key;
    if (told) return reaching(told.map(({ when, step }) => ({ when, to: nodes[step - 1]?.key })));
    const own = waysFrom(key, links);
    const position = nodes.findIndex((node) => node.key === key);
    if (position >= 0 && !isImplied(own, nodes[position + 1]?.key)) return reaching(own);
    return next === undefined ? [] : [{ when: '', to: next }];
  });
  for (const [index, { isNew, told, key }] of rows.entries()) {
    const leading = ways[index - 1];
    if (!isNew || told || !leading || leading.some(({ to }) => to === key)) continue;
    const after = rows[index + 1]?.key;
    const taken = Math.max(
      0,
      leading.findIndex(({ to }) => to === after),
    );
    const way = leading[taken];
    ways[index] = way ? [{ when: '', to: way.to }] : [];
    leading[taken] = { when: way?.when ?? '', to: key };
  }
  return {
    ...before,
    title,
    nodeDataArray: rows.map(({ key, text, known }) => ({ ...known, key, text })),
    linkDataArray: inOrder(
      rows.flatMap(({ key: from }, index) => (ways[index] ?? []).map(({ when: text, to }) => ({ from, to, text }))),
      links,
    ),
  };
}

interface Row {
  readonly key: string;
  readonly isNew: boolean;
  readonly known: DiagramNode | undefined;
  readonly text: string;
  readonly told?: readonly { readonly when: string; readonly step: number }[];
}

/** Ways that were there already keep their order. */
function inOrder(ways: readonly DiagramLink[], before: readonly DiagramLink[]): DiagramLink[] {
  const left = [...ways];
  const same = before.flatMap((link) => {
    const index = left.findIndex(({ from, to, text }) => from === link.from && to === link.to && text === link.text);
    return index < 0 ? [] : left.splice(index, 1);
  });
  return same.length === ways.length ? same : [...ways];
}

const waysFrom = (key: string, links: readonly DiagramLink[]): Way[] =>
  links.filter(({ from }) => from === key).map(({ text: when, to }) => ({ when, to }));

const isImplied = (ways: readonly Way[], next: string | undefined) =>
  next === undefined ? ways.length === 0 : ways.length === 1 && ways[0]?.when === '' && ways[0].to === next;

function splitWays(line: string): { text: string; told?: { when: string; step: number }[] } {
  const [, text = line, told] = /^(.*\S)\s*\((end|(?:[^(),:]+: *\d+|then \d+)(?:, *(?:[^(),:]+: *\d+|then \d+))*)\)$/.exec(line) ?? [];
  if (told === undefined) return { text: line.trim() };
  const ways = Array.from(told.matchAll(/(?:then|([^(),:]+):) *(\d+)/g), ([, when = '', step]) => ({
    when: when.trim(),
    step: Number(step),
  }));
  return { text, told: ways };
}
