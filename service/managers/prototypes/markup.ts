import { DomUtils } from 'htmlparser2';
import { parseShallow } from '../../base/shallow.ts';

type Element = ReturnType<typeof DomUtils.getElementsByTagName>[number];

// A page is changed in its text, so that every letter stays which is not meant.

const number = 'data-qzid';

const elementsIn = (html: string): Element[] =>
  DomUtils.getElementsByTagName('*', parseShallow(html, { withStartIndices: true, withEndIndices: true }), true);

const startOf = ({ startIndex }: Element) => startIndex ?? 0;
const endOf = ({ endIndex }: Element) => (endIndex ?? -1) + 1;

export const elementText = (element: Element): string => DomUtils.textContent(element).replaceAll(/\s+/g, ' ').trim();

/** Writes attributes into tags. What is empty writes none. */
export function withAttributes(html: string, attributes: (element: Element) => string): string {
  let written = '';
  let from = 0;
  for (const element of elementsIn(html)) {
    const added = attributes(element);
    if (!added) continue;
    const at = startOf(element) + 1 + element.name.length;
    written += `${html.slice(from, at)} ${added}`;
    from = at;
  }
  return written + html.slice(from);
}

/** Gives each element of the screens a number that no other has, unless it has one. */
export function withNumbers(page: string): string {
  let last = Math.max(0, ...Array.from(page.matchAll(/\bdata-qzid="(\d+)"/g), ([, known]) => Number(known)));
  const isOnScreen = (element: Element) => {
    for (let each: Element['parent'] | Element = element; each; each = each.parent)
      if ('attribs' in each && each.attribs['data-screen'] !== undefined) return true;
    return false;
  };
  return withAttributes(page, (element) => (element.attribs[number] === undefined && isOnScreen(element) ? `${number}="${++last}"` : ''));
}

export const withoutAttribute = (html: string, name: string): string =>
  html.replaceAll(new RegExp(`(<\\w[^<>]*?)\\s${name}=(?:"[^"]*"|'[^']*'|[^\\s>]+)`, 'g'), '$1');

/** One screen of a page. */
export interface PrototypeScreen {
  readonly id: string;
  readonly title: string;
  readonly html: string;
}

const isScreen = ({ attribs }: Element) => attribs['data-screen'] !== undefined;

export function screensIn(page: string): PrototypeScreen[] {
  return elementsIn(page)
    .filter(isScreen)
    .map((element) => ({
      id: element.attribs['data-screen'] ?? '',
      title: element.attribs['aria-label'] ?? element.attribs['data-screen'] ?? '',
      html: page.slice(startOf(element), endOf(element)),
    }));
}

/** A line for each screen, with its words in their order. */
export const wordsOfScreens = (page: string): string =>
  screensIn(page)
    .map(({ title, html }) => {
      const own = elementsIn(html).map(({ children }) => children.map((child) => ('data' in child ? child.data : ' ')).join(''));
      const words = own.map((text) => text.replaceAll(/\s+/g, ' ').trim()).filter(Boolean);
      return `${title}: ${words.join(', ')}`;
    })
    .join('\n');

/** The element with this number, or the screen with this id. */
export function findElement(page: string, name: { readonly number: string } | { readonly screen: string }): Found | undefined {
  const isMeant = ({ attribs }: Element) => ('number' in name ? attribs[number] === name.number : attribs['data-screen'] === name.screen);
  const element = elementsIn(page).find(isMeant);
  return element && { html: page.slice(startOf(element), endOf(element)), start: startOf(element), end: endOf(element) };
}

interface Found {
  readonly html: string;
  readonly start: number;
  readonly end: number;
}

/** Puts other markup into the place of an element. All else stays to the letter. */
export function replace(page: string, { html: before, start, end }: Found, written: string): string {
  const [old] = elementsIn(before);
  const kept = ['data-screen', 'aria-label', number, ...(/data-nav=/.test(written) ? [] : ['data-nav'])];
  const root = rootOf(written, new Set(screensIn(page).map(({ id }) => id)));
  if (!old || !root) return page;
  for (const name of kept) {
    const value = old.attribs[name];
    if (value !== undefined && (name !== 'aria-label' || isScreen(old))) root.attribs[name] = value;
  }
  // A tag that was left open would take what follows into itself.
  const whole = DomUtils.getOuterHTML(root, { encodeEntities: 'utf8' });
  const last = Math.max(0, ...Array.from(page.matchAll(/\bdata-qzid="(\d+)"/g), ([, known]) => Number(known)));
  let next = last;
  const numbered = withAttributes(whole, ({ attribs }) => (attribs[number] === undefined ? `${number}="${++next}"` : ''));
  return page.slice(0, start) + numbered + page.slice(end);
}

/** The one element that a model was asked for: it may put a page around it, and words. */
function rootOf(written: string, screens: ReadonlySet<string>): Element | undefined {
  const frames = ['html', 'head', 'body', 'meta', 'title', 'style', 'script', 'link'];
  const root = elementsIn(written).find(({ name }) => !frames.includes(name));
  if (!root) return undefined;
  for (const { attribs } of [root, ...DomUtils.getElementsByTagName('*', root.children, true)]) {
    for (const name of ['data-screen', number]) delete attribs[name];
    if (!screens.has(attribs['data-nav'] ?? '')) delete attribs['data-nav'];
  }
  return root;
}

/** Puts a screen behind the last one. */
export function withScreen(page: string, html: string): string {
  const last = elementsIn(page).filter(isScreen).at(-1);
  const at = last ? endOf(last) : page.search(/<\/body>/i);
  return withNumbers(at < 0 ? page + html : `${page.slice(0, at)}\n${html}${page.slice(at)}`);
}

/** What one expects to react to a press. */
export const isPressable = ({ name, attribs }: Element): boolean =>
  ['button', 'a'].includes(name) || /\b(?:link|line|card)\b/.test(attribs.class ?? '');
