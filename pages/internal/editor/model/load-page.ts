import { type Kind, loadKind } from '../components/base/kinds.ts';
import type { QZ_Component } from '../components/base/QZ_Component.ts';
import { UnknownComponent } from '../components/base/UnknownComponent.ts';
import { writeGroup } from './group-element.ts';
import { parseMarkup } from './markup.ts';
import { readPage } from './page-element.ts';
import type { QZ_Page } from './QZ_Page.ts';

type Kinds = Map<string, Kind>;

/** Fills a page from its saved form, once the code of the kinds that it uses is there. */
export async function loadPage(page: QZ_Page, text: string): Promise<void> {
  const root = parseMarkup(text);
  const kinds = await loadKinds(root);
  readPage(page, root, (element) => createComponent(element, kinds));
  // Nobody can reach them, but they were stored.
  page.unread.elements += page.groupManager
    .dropEmptyGroups()
    .map((group) => writeGroup(group))
    .join('');
  page.loaded = true;
}

/** The kinds of all component elements beneath `root`. Those that cannot be loaded are left out. */
export async function loadKinds(root: Element): Promise<Kinds> {
  const names = new Set([...root.getElementsByTagName('component')].map(typeOf));
  const loaded = await Promise.allSettled([...names].map(async (name) => [name, await loadKind(name)] as const));
  return new Map(loaded.flatMap((result) => (result.status === 'fulfilled' ? [result.value] : [])));
}

/** The component that a stored element describes, not yet on a page. */
export function createComponent(element: Element, kinds: Kinds): QZ_Component {
  const Component = kinds.get(typeOf(element))?.Component;
  const component = Component ? new Component() : new UnknownComponent(element);
  component.e2xml.applySettings(element);
  return component;
}

const typeOf = (element: Element) => element.getAttribute('type') ?? '';
