import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { type CssNode, find, findAll, generate, parse, type Selector } from 'css-tree';
import { expect, test } from 'vitest';

const pages = join(import.meta.dirname, '..', 'pages');

test('no style has the browser look at the whole window when anything comes, or at all that lies beside each thing of a board', () => {
  const wrong = readdirSync(pages, { recursive: true, encoding: 'utf8' }).flatMap((file) => {
    const text = file.endsWith('.css') ? readFileSync(join(pages, file), 'utf8') : '';
    return slowIn(parse(text)).map((selector) => `${file}: ${selector}`);
  });
  expect(wrong).toEqual([]);
});

test.each([
  ['.a:has(> .b) > .c { }', 0],
  ['.a:has(.b) span { }', 1],
  ['.a:has(.b) { & > .c { & span { } } }', 1],
  ['.a:has(.b) { color: red; .c > span { } > .c { span { } } }', 2],
  ['.a:has(.b), .a span { }', 0],
  ['.a:has(.b) * { }', 1],
  ['.a:not(:has(.b)) { }', 0],
  ['.a:has(:not(.b)) { }', 1],
  ['.a:has(> *) { }', 1],
  ['.a ~ * { }', 1],
  ['.a ~ :not(svg) { }', 1],
  ['.b :is(.c, .a ~ *) { }', 1],
  ['.b .a ~ *, .a ~ .c, .a ~ * .c { }', 0],
])('%s', (styles, count) => {
  expect(slowIn(parse(styles))).toHaveLength(count);
});

/**
 * The selectors that look in `:has()` for whatever is not something, or go on from there to every element of one name, and those that look for
 * something before each element that there is.
 */
function slowIn(node: CssNode, isBelow = false): string[] {
  // The parser leaves rules within others as they are written, unless they begin with "&".
  if (node.type === 'Raw' && node.value.includes('{')) return slowIn(parse(node.value), isBelow);
  if (node.type === 'Rule' && node.prelude.type === 'SelectorList') {
    const selectors = node.prelude.children.toArray() as Selector[];
    const slow = selectors.filter(
      (selector) => isVague(selector) || looksBack(selector) || (goesOn(selector, isBelow) && isForAll(selector)),
    );
    const isAsking = isBelow || selectors.some((selector) => find(selector, isHas));
    return [...slow.map((selector) => generate(selector)), ...slowIn(node.block, isAsking)];
  }
  const children = 'children' in node ? (node.children?.toArray() ?? []) : 'block' in node && node.block ? [node.block] : [];
  return children.flatMap((child) => slowIn(child, isBelow));
}

const isHas = (node: CssNode) => node.type === 'PseudoClassSelector' && node.name === 'has';
const isEverything = (node: CssNode) => node.type === 'TypeSelector' && node.name === '*';
const isNot = (node: CssNode) => node.type === 'PseudoClassSelector' && node.name === 'not';

function isVague(selector: Selector): boolean {
  return find(selector, (node) => isHas(node) && find(node, (inner) => isNot(inner) || isEverything(inner)) !== null) !== null;
}

/** Where a class around them is named, the browser passes over all other elements; but not within `:is()`. */
function looksBack(selector: Selector, isWithin = false): boolean {
  const parts = selector.children.toArray();
  const names = parts.map((part) => (part.type === 'Combinator' ? part.name : ''));
  const last = names.findLastIndex((name) => name);
  const isForAny = parts.slice(last + 1).every((part) => isEverything(part) || isNot(part));
  if (names[last] === '~' && isForAny && (isWithin || !names.some((name) => name === ' ' || name === '>'))) return true;
  return findAll(selector, (node) => node.type === 'Selector' && node !== selector).some((inner) => looksBack(inner as Selector, true));
}

/** Whether it means what lies below, or beside, the element that is asked. */
function goesOn(selector: Selector, isBelow: boolean): boolean {
  const parts = selector.children.toArray();
  const asked = parts.findIndex((part) => find(part, isHas));
  return (isBelow && asked < 0) || (asked >= 0 && parts.slice(asked).some(({ type }) => type === 'Combinator'));
}

function isForAll(selector: Selector): boolean {
  const parts = selector.children.toArray();
  const last = parts.slice(parts.findLastIndex(({ type }) => type === 'Combinator') + 1);
  // There is one body.
  return (
    last.some((part) => part.type === 'TypeSelector' && part.name !== 'body') &&
    !last.some(({ type }) => /^(?:Class|Id|Attribute)Selector$/.test(type))
  );
}
