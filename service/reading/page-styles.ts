import { compile } from 'css-select';
import { type CssNode, generate, parse, type Selector, walk } from 'css-tree';
import { DomUtils } from 'htmlparser2';
import { type Document, isElement, type ParsedElement } from './dom.ts';

/** What an element looks like, as the style sheets of its page say. */
export interface ElementLook {
  readonly element: ParsedElement;
  /** The element's own background, with its variables filled in; empty where it has none. */
  readonly background: string;
  readonly color: string;
  readonly font: string;
}

type Variables = Record<string, string>;

interface Rule {
  matches(element: ParsedElement): boolean;
  readonly weight: number;
  readonly declarations: readonly (readonly [property: string, value: string])[];
}

/** In milliseconds. What a larger page holds beyond that does not count. */
const patience = 3000;
const mostElements = 4000;

/** How much of a style sheet is read at a time, and how long a rule may be, in characters. */
const [sheetPart, largestRule] = [2 ** 14, 2 ** 20];

/** How the elements of a page look at rest on a light screen. It is near enough to count by: no layout is made. */
export function elementLooks(document: Document): ElementLook[] {
  const start = worked();
  const isOver = () => worked() - start > patience;
  const rules = new Rules();
  for (const sheet of DomUtils.getElementsByTagName('style', document).filter(({ attribs }) => isShown(attribs.media ?? '')))
    for (const part of partsOf(DomUtils.textContent(sheet))) if (!isOver()) rules.add(part);
  const looks: ElementLook[] = [];
  const visit = (element: ParsedElement, inherited: Inherited) => {
    if (['head', 'script', 'template', 'noscript', 'style'].includes(element.name) || looks.length > mostElements || isOver()) return;
    const look = rules.lookOf(element, inherited);
    looks.push(look);
    for (const child of element.children) if (isElement(child)) visit(child, look);
  };
  for (const child of document.children) if (isElement(child)) visit(child, { variables: {}, color: '', font: '' });
  return looks;
}

/** The processor's time that this program has had, in milliseconds: waiting for a busy machine does not count. */
function worked(): number {
  const { user, system } = process.cpuUsage();
  return (user + system) / 1000;
}

/** Whole rules, of which each part has as many as are quickly read. */
function* partsOf(sheet: string): Generator<string> {
  let [start, depth] = [0, 0];
  for (const { 0: brace, index } of sheet.matchAll(/[{}]/g)) {
    depth = Math.max(0, depth + (brace === '{' ? 1 : -1));
    if (depth > 0 || index - start < sheetPart) continue;
    if (index - start < largestRule) yield sheet.slice(start, index + 1);
    start = index + 1;
  }
  if (sheet.length - start < largestRule) yield sheet.slice(start);
}

interface Inherited {
  readonly variables: Variables;
  readonly color: string;
  readonly font: string;
}

const isShown = (media: string) => !/\bprint\b|prefers-color-scheme:\s*dark|prefers-contrast|forced-colors|\bmax-width/i.test(media);

class Rules {
  /** The rules by an id, a class or a name that whatever they style has. */
  private readonly byKey = new Map<string, Rule[]>();
  private count = 0;

  add(css: string): void {
    try {
      const sheet = parse(css, { parseValue: false, parseCustomProperty: false, parseAtrulePrelude: false });
      walk(sheet, {
        enter: (node: CssNode) => {
          if (node.type === 'Atrule' && !this.enters(node)) return walk.skip;
          if (node.type === 'Rule' && node.prelude.type === 'SelectorList')
            this.addRule(node.prelude.children.toArray() as Selector[], node.block);
          return undefined;
        },
      });
    } catch {
      // A sheet that nobody could read says nothing.
    }
  }

  private enters({ name, prelude }: Extract<CssNode, { type: 'Atrule' }>): boolean {
    if (name === 'media') return isShown(prelude?.type === 'Raw' ? prelude.value : '');
    return ['supports', 'layer', 'container', 'scope'].includes(name);
  }

  private addRule(selectors: readonly Selector[], block: CssNode): void {
    const declarations: [string, string][] = [];
    if (block.type !== 'Block') return;
    block.children.forEach((node) => {
      if (node.type === 'Declaration' && node.value.type === 'Raw' && isOfUse(node.property))
        declarations.push([node.property, node.value.value.trim()]);
    });
    if (declarations.length === 0) return;
    for (const selector of selectors) {
      const read = readSelector(selector);
      if (!read) continue;
      const rule = { matches: read.matches, declarations, weight: read.weight * 1e6 + this.count++ };
      const known = this.byKey.get(read.key);
      if (known) known.push(rule);
      else this.byKey.set(read.key, [rule]);
    }
  }

  lookOf(element: ParsedElement, inherited: Inherited): ElementLook & Inherited {
    const { id = '', class: classes = '', style = '' } = element.attribs;
    const keys = new Set(['*', element.name, `#${id}`, ...classes.split(/\s+/).map((name) => `.${name}`)]);
    const found = [...keys].flatMap((key) => this.byKey.get(key) ?? []).filter(({ matches }) => matches(element));
    const own = style.split(';').map((part): [string, string] => [part.split(':')[0]?.trim() ?? '', part.replace(/^[^:]*:/, '').trim()]);
    const declared = [...found.sort((one, other) => one.weight - other.weight).flatMap(({ declarations }) => declarations), ...own];
    const variables: Variables = Object.create(inherited.variables);
    for (const [property, value] of declared) if (property.startsWith('--')) variables[property] = value;
    const last = (...names: string[]) => declared.findLast(([property]) => names.includes(property))?.[1] ?? '';
    const value = (text: string) => fill(text, variables);
    const font = value(last('font-family', 'font'));
    const color = value(last('color'));
    const takes = (text: string) => text !== '' && !/^(inherit|unset|initial|revert)/.test(text);
    return {
      element,
      variables,
      background: value(last('background-color', 'background')),
      color: takes(color) ? color : inherited.color,
      font: takes(font) ? font : inherited.font,
    };
  }
}

const isOfUse = (property: string) => property.startsWith('--') || /^(background|background-color|color|font|font-family)$/.test(property);

/** Nothing for one that is a part of no element, or that only counts while somebody types. */
function readSelector(selector: Selector): (Pick<Rule, 'matches'> & { key: string; weight: number }) | undefined {
  let [key, weight] = ['*', 0];
  for (const node of selector.children.toArray()) {
    if (node.type === 'Combinator') key = '*';
    else if (node.type === 'IdSelector') [key, weight] = [`#${node.name}`, weight + 10_000];
    else if (node.type === 'TypeSelector') {
      if (key === '*') key = node.name.toLowerCase();
      weight += Number(node.name !== '*');
    } else {
      if (node.type === 'ClassSelector' && !key.startsWith('#')) key = `.${node.name}`;
      weight += 100;
    }
  }
  try {
    return { matches: compile<ParsedElement, ParsedElement>(generate(selector)), key, weight };
  } catch {
    return undefined;
  }
}

/** Puts the values of variables in, from the innermost outwards, and does the sums of colours. */
function fill(text: string, variables: Variables): string {
  let filled = text;
  for (let tries = 0; tries < 60 && filled.length < 2000; tries++) {
    const start = filled.lastIndexOf('var(');
    if (start < 0) break;
    let [end, depth] = [start + 4, 1];
    for (; end < filled.length && depth > 0; end++) depth += Number(filled[end] === '(') - Number(filled[end] === ')');
    const [name = '', ...otherwise] = filled.slice(start + 4, end - 1).split(',');
    const value = variables[name.trim()] ?? otherwise.join(',');
    filled = filled.slice(0, start) + value.trim() + filled.slice(end);
  }
  const sum = /calc\(\s*(-?[\d.]+)(%|deg)?\s*([+-])\s*(-?[\d.]+)(%|deg)?\s*\)/g;
  return filled.replaceAll(sum, (_all, one, unit = '', sign, other, otherUnit = '') => {
    const result = Number(one) + (sign === '-' ? -1 : 1) * Number(other);
    return `${Math.max(0, result)}${unit || otherUnit}`;
  });
}
