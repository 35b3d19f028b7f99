/*
 * Turns what a component says into lines and hands lines out in numbered pages. `linesOf` flattens
 * structured content through `linesIn`, or else splits the written text, and drops blank lines;
 * `textOf` joins the result again. `sliceLines` works on any list of lines and shortens long ones
 * with `cut`.
 */
import { isRecord } from '#contract/plain-data.ts';
import { isLook } from '../../components/base/is-look.ts';
import { saidContentOf, writtenText } from '../../components/base/layers.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import { wordsOfValue } from '../about.ts';

/** The most characters of one line of a page. */
const longestLine = 2000;

export interface NumberedLine {
  /** Counted from 1. */
  readonly n: number;
  readonly text: string;
}

export interface LinePage {
  readonly lines: readonly NumberedLine[];
  readonly offset: number;
  readonly returned: number;
  readonly totalLines: number;
  readonly hasMore: boolean;
}

/** One page of many lines, from the line `offset` on. */
export function sliceLines(all: readonly string[], options: { readonly offset?: unknown; readonly limit?: unknown } = {}): LinePage {
  const offset = wholeFrom(1, options.offset) ?? 1;
  const limit = wholeFrom(0, options.limit) ?? 200;
  const lines = all.slice(offset - 1, offset - 1 + limit).map((text, index) => ({ n: offset + index, text: cut(text) }));
  return { lines, offset, returned: lines.length, totalLines: all.length, hasMore: offset - 1 + lines.length < all.length };
}

/**
 * Anything else gives undefined, so the caller's default applies: an offset of 0 or "5" becomes 1,
 * while 2.7 becomes 2.
 */
const wholeFrom = (least: number, value: unknown) => (typeof value === 'number' && value >= least ? Math.floor(value) : undefined);

export const cut = (text = '', longest = longestLine): string => (text.length > longest ? `${text.slice(0, longest)}…` : text);

const known = new WeakMap<QZ_Component, { readonly source: string; readonly lines: readonly string[] }>();

/** The lines of a component's text. In a document, each part has a line of its own. */
export function linesOf(component: QZ_Component): readonly string[] {
  // Large documents are read once. What else a component says may lie in several properties.
  const { data: source } = component as { data?: unknown };
  const read = known.get(component);
  if (read && read.source === source) return read.lines;
  const content = saidContentOf(component);
  const lines = (content ? linesIn(content) : writtenText(component).split('\n')).filter((line) => line.trim());
  // Kept only where `data` is a string, as a change to other properties would not show when
  // `source` is compared.
  if (typeof source === 'string') known.set(component, { source, lines });
  return lines;
}

export const textOf = (component: QZ_Component, longest = Number.POSITIVE_INFINITY): string =>
  linesOf(component).join('\n').trim().slice(0, longest);

function linesIn(value: unknown): string[] {
  // A list without objects is one line, `['a', 1]` giving "a | 1". A single object or null in it
  // makes every item tell its own lines.
  if (Array.isArray(value)) return value.every((item) => typeof item !== 'object') ? [value.join(' | ')] : value.flatMap(linesIn);
  if (!isRecord(value)) return wordsOfValue(value).split('\n');
  const told = Object.entries(value).filter(([key]) => !isLook(key));
  const isNested = ([, item]: [string, unknown]) => typeof item === 'object';
  const own = Object.fromEntries(told.filter((entry) => !isNested(entry)));
  // Plain fields come first, wherever they stand in the record, so a title precedes the parts
  // nested beside it.
  return [...wordsOfValue(own).split('\n'), ...told.filter(isNested).flatMap(([, item]) => linesIn(item))];
}
