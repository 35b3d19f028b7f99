import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { type CssNode, find, generate, parse, type Selector } from 'css-tree';
import { expect, test } from 'vitest';

const pages = join(import.meta.dirname, '..', 'pages');

test('no style that asks what an element holds has the browser look at the whole window when anything comes', () => {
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
])('%s', (styles, count) => {
  expect(slowIn(parse(styles))).toHaveLength(count);
});

/** The selectors that look in `:has()` for whatever is not something, or go on from there to every element of one name. */
function slowIn(node: CssNode, isBelow = false): string[] {
  // The parser leaves rules within others as they are written, unless they begin with "&".
  if (node.type === 'Raw' && node.value.includes('{')) return slowIn(parse(node.value), isBelow);
  if (node.type === 'Rule' && node.prelude.type === 'SelectorList') {
    const selectors = node.prelude.children.toArray() as Selector[];
    const slow = selectors.filter((selector) => isVague(selector) || (goesOn(selector, isBelow) && isForAll(selector)));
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
