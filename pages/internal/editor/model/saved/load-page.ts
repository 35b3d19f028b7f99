import { giveWay, takeTurns } from '#common/utils/next-frame.ts';
import { migrateOldLink } from '../interactions.ts';
import type { QZ_Component } from '../QZ_Component.ts';
import type { QZ_Page } from '../QZ_Page.ts';
import { UnknownComponent } from '../UnknownComponent.ts';
import { removeOffset } from './copy-offset.ts';
import { withoutFirstValues } from './first-values.ts';
import { writeGroup } from './group-element.ts';
import { parseMarkup } from './markup.ts';
import { readPage } from './page-element.ts';
import { inPortions } from './portions.ts';

/** Loads the code of the kinds. */
interface KindSource {
  load(name: string): Promise<unknown>;
  readonly loaded: ReadonlyMap<string, { readonly Component: new () => QZ_Component }>;
}

let kinds: KindSource | undefined;

/** The length of a stored text that takes a while to read. */
const long = 100_000;

/** The model knows no kind: `components/base/kinds.ts` tells it, when it is imported. */
export function provideKinds(source: KindSource): void {
  kinds = source;
}

/**
 * Fills a page from its saved form, once the code of the kinds that it uses is there. The components are made in portions, between which the
 * user is answered, and come to the page all at once. Rejects a text that is no page, so that no save replaces it.
 */
export async function loadPage(page: QZ_Page, text: string): Promise<void> {
  const made = new Map<Element, QZ_Component>();
  const roots: Element[] = [];
  const portions = inPortions(text);
  for (const portion of portions) {
    // To find them takes as long as to read some.
    if (portions.length > 1) await takeTurns();
    const root = await readElements(portion);
    if (root.childElementCount === 0 && portion.trim()) throw new Error('What is stored of this page cannot be read');
    for (const element of root.children) if (isComponent(element)) made.set(element, createComponent(element));
    roots.push(root);
  }
  if (text.length > long) await giveWay();
  page.outline = null;
  for (const root of roots) readPage(page, root, (element) => made.get(element) ?? createComponent(element));
  // Empty groups show nowhere, but what was stored of them is written back.
  page.unread.elements += page.groupManager
    .dropEmptyGroups()
    .map((group) => writeGroup(group))
    .join('');
  for (const owner of [...page.childComponents, ...page.groupManager.groups]) migrateOldLink(owner);
  page.loaded = true;
}

/** Whether a stored text can be a page at all. Of a large one, the beginning tells. */
export const isReadable = (text: string): boolean => !text.trim() || parseMarkup(text.slice(0, long)).querySelector('component') !== null;

/** Stored components as elements, once the code of their kinds is there. What a new component has anyway is left out. */
export async function readElements(text: string): Promise<Element> {
  // The first values of each kind tell what need not be parsed.
  await load(Array.from(text.matchAll(/<component type="([^"]+)"/g), ([, name = '']) => name));
  const root = parseMarkup(withoutFirstValues(text, (name) => kinds?.loaded.get(name)?.Component.prototype.defaults));
  await loadKinds(root);
  return root;
}

/** Loads the code of all components beneath `root`. A kind that cannot be loaded is unknown. */
export const loadKinds = (root: Element): Promise<void> => load([...root.getElementsByTagName('component')].map(typeOf));

async function load(names: readonly string[]): Promise<void> {
  if (!kinds) throw new Error('Nobody has told the model how to load kinds: import components/base/kinds.ts');
  await Promise.allSettled([...new Set(names)].map(kinds.load));
}

/** The component that a stored element describes, not yet on a page. */
export function createComponent(element: Element): QZ_Component {
  const component = newComponent(element);
  component.e2xml.applySettings(element);
  return component;
}

/** Gives the copies beneath `root` the place and size that they were copied with. Their kinds must be loaded. */
export function removeOffsets(root: Element): void {
  for (const element of root.getElementsByTagName('component')) removeOffset(element, newComponent(element));
}

function newComponent(element: Element): QZ_Component {
  const Component = kinds?.loaded.get(typeOf(element))?.Component;
  return Component ? new Component() : new UnknownComponent(element);
}

const isComponent = (element: Element) => element.localName === 'component' && typeOf(element) !== 'Page';
const typeOf = (element: Element) => element.getAttribute('type') ?? '';
