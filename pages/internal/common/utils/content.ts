import { assetURL } from '../records/asset-addresses.ts';
import type { Box } from './geometry.ts';

interface Asset {
  readonly id?: string;
  readonly url?: string;
}

/** A component as these functions need it; a kind adds what it needs of the optional members. */
export interface BoardComponent extends Box {
  readonly NAME: string;
  readonly HIDE: boolean;
  /** The first values of its stored properties. */
  readonly defaults: object;
  readonly element: HTMLElement;
  /** Holds the components that lie on it. */
  readonly SECTION?: boolean;
  readonly children?: Iterable<BoardComponent>;
  /** The stored properties that the user fills: while they have their first values, the component is blank. */
  readonly STORE_EXPORT_DATA_PROP?: string | readonly string[];
  /**
   * The stored texts that several people change at once. Where `STORE_EXPORT_DATA_PROP` is missing, the first is what the user fills, with
   * the title.
   */
  readonly mergedTexts?: readonly string[];
  /** A kind that knows better decides itself. */
  isBlankState?(): boolean;
  /** The addresses behind the ids that its design may hold. */
  getPrototypeAssets?(): readonly Asset[];
}

interface OpenPage {
  readonly childComponents: Iterable<BoardComponent>;
  /** Bottom first. */
  readonly stackOrder: Iterable<unknown>;
}

/** Whether a component still holds only what it was created with. */
export function isComponentBlank(component: BoardComponent | null | undefined): boolean {
  if (!component?.NAME) return false;
  const { SECTION: isSection, mergedTexts: [content] = [] } = component;
  const names = component.STORE_EXPORT_DATA_PROP ?? (content && [content, 'text']);
  try {
    if (component.isBlankState) return component.isBlankState();
  } catch {
    return false;
  }
  if (!names) return isSection === true && !sectionHasChildren(component);
  const valueIn = (holder: object, name: string) => normalizeSeedData(Reflect.get(holder, name));
  return [names].flat().every((name) => valueIn(component, name) === valueIn(component.defaults, name));
}

/** A stored value as text, without the times at which its parts were made. */
export function normalizeSeedData(value: unknown): string {
  const text = typeof value === 'string' ? value : (JSON.stringify(value) ?? '');
  return text.replace(/\d{4}-\d\d-\d\dT\d\d(?::|%3A)\d\d(?::|%3A)\d\d(?:\.\d+)?Z?/gi, '');
}

/** Whether a visible component lies on the section; it may stand out by five pixels. */
export function sectionHasChildren(section: BoardComponent): boolean {
  const page = openPage();
  if (!page) return false;
  const order = [...page.stackOrder];
  const level = order.indexOf(section);
  return [...page.childComponents].some((other) => !other.HIDE && order.indexOf(other) > level && isInside(other, section, 5));
}

/** A design, as JSON text, in which the ids and library paths of assets have become addresses. @public */
export function resolveProtoAssetURLs(design: string, frame?: Pick<BoardComponent, 'children'> | null): string {
  const components = [...withChildren(openPage()?.childComponents), ...withChildren(frame?.children)];
  const addresses = new Map(components.flatMap(assetsOf));
  const addressOf = (text: string) =>
    addresses.get(text) ?? (/^\/?(?:svg|illustrations|shapes)\//.test(text) ? libraryAddress(text) : text);
  try {
    return JSON.stringify(
      JSON.parse(design, function (this: unknown, _name, value: unknown) {
        return typeof value === 'string' && !Array.isArray(this) ? addressOf(value) : value;
      }),
    );
  } catch {
    return design;
  }
}

/** The content of a component as plain text. @public */
export function extractComponentText({ element }: Pick<BoardComponent, 'element'>): string {
  // biome-ignore lint/performance/useDomNodeTextContent: only here do line breaks part the texts of blocks.
  return element.innerText.trim();
}

const openPage = () => (qz_main.editorController as { page?: OpenPage | null } | undefined)?.page;

const isInside = (inner: Box, outer: Box, margin: number) =>
  inner.x >= outer.x - margin &&
  inner.y >= outer.y - margin &&
  inner.x + inner.width <= outer.x + outer.width + margin &&
  inner.y + inner.height <= outer.y + outer.height + margin;

function withChildren(components: Iterable<BoardComponent> = []): BoardComponent[] {
  return [...components].flatMap((component) => [component, ...withChildren(component.children)]);
}

function assetsOf(component: BoardComponent): [id: string, url: string][] {
  try {
    return (component.getPrototypeAssets?.() ?? []).flatMap(({ id, url }) => (id && url ? [[id, url]] : []));
  } catch {
    // One broken component must not keep the others' assets out.
    return [];
  }
}

const libraryAddress = (path: string) => assetURL.production(path.replace(/^\//, ''));
