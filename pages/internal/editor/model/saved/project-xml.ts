/*
 * Turns the XML of a project into editor settings and pooled pages, and back. Reading walks the
 * elements recursively: pages go to `QZ_PagePool`, settings to the editor and its `projectObj`,
 * and an element that is neither is kept as text in `projectSections`. Writing puts the settings
 * first, then the pages in the order of the pool, then the kept sections, so that a section which
 * means nothing here still survives a save.
 */
import type { QZ_Project } from '#common/records/QZ_Project.ts';
import { hvoEscapeXMLAttr, hvoEscapeXMLText } from '#common/utils/escaping.ts';
import { QZ_Page } from '../QZ_Page.ts';
import { QZ_PagePool } from '../QZ_PagePool.ts';
import { attributesOf, outerText, parseMarkup } from './markup.ts';

/** What a project is saved with besides its pages. */
interface SavedSettings {
  CONNECTOR_MODE: boolean;
  fidelityType: 'wire' | 'sketch';
  readonly lastConnectionProperties: Record<string, unknown>;
  /**
   * Keyed by the element name in lower case; the values are written back as they stand, without
   * escaping.
   */
  readonly projectSections: Map<string, string>;
  readonly projectObj: QZ_Project | null;
}

/** Fills the editor with the settings and the pages that a project was saved with. */
export function readProjectXML(text: string, editor: SavedSettings): void {
  const { children, firstElementChild: first } = parseMarkup(text);
  // A lone page or settings element is read as such. Any other lone element is taken for the root,
  // and only its children are read.
  const isRoot = children.length === 1 && first && !isPage(first) && !isSettings(first);
  readElements(isRoot ? first.children : children, editor);
}

export function writeProjectXML(editor: SavedSettings): string {
  const pages = QZ_PagePool.getPages().data.map(writePage);
  return `<qzproject>${writeSettings(editor)}${pages.join('')}${[...editor.projectSections.values()].join('')}</qzproject>`;
}

/** Versions name the root, the settings and the pages as they like: what an element holds tells what it is. */
function readElements(elements: Iterable<Element>, editor: SavedSettings): void {
  // After the pages come the wrappers: an element with a page or settings anywhere beneath it is
  // opened, before it could be taken for settings itself. Of two sections with the same name the
  // later replaces the earlier.
  for (const element of elements) {
    if (isPage(element)) {
      QZ_PagePool.addPage(readPage(element));
      // Only pages directly inside a page are read on. The nesting is not handed over: whose child
      // a page is comes from its `parentpage` attribute.
      readElements([...element.children].filter(isPage), editor);
    } else if ([...element.querySelectorAll('*')].some((inner) => isPage(inner) || isSettings(inner)))
      readElements(element.children, editor);
    else if (isSettings(element)) readSettings(element, editor);
    else editor.projectSections.set(element.localName.toLowerCase(), outerText(element));
  }
}

const isPage = (element: Element) => element.localName === 'page' || 'pagename' in attributesOf(element);

const isSettings = (element: Element) => element.localName === 'settings' || element.querySelector(':scope > :is(mode, fidelity)') !== null;

function readSettings(element: Element, editor: SavedSettings): void {
  for (const child of element.children) {
    const text = child.textContent.trim();
    // An unknown mode or fidelity leaves the editor's value as it is.
    if (child.localName === 'mode' && (text === 'flow' || text === 'mock')) editor.CONNECTOR_MODE = text === 'flow';
    if (child.localName === 'fidelity' && (text === 'wire' || text === 'sketch')) editor.fidelityType = text;
    // Properties are added to those the editor already has; one without a name is skipped.
    const name = child.localName === 'property' && child.getAttribute('name');
    if (name) editor.lastConnectionProperties[name] = readValue(text);
  }
  const size = attributesOf(element);
  const { projectObj } = editor;
  if (!projectObj) return;
  if (size.sizetype) projectObj.sizeType = size.sizetype;
  else delete projectObj.sizeType;
  // A missing or unreadable size gives NaN, which becomes 0.
  projectObj.origWidth = Number(size.origwidth) || 0;
  projectObj.origHeight = Number(size.origheight) || 0;
  projectObj.autoResize = size.autoresize === 'true';
}

function writeSettings({ CONNECTOR_MODE, fidelityType, lastConnectionProperties, projectObj }: SavedSettings): string {
  // Without a `projectObj` this writes the sizes as 0, `autoResize` as true and no `sizeType`.
  const { sizeType, origWidth = 0, origHeight = 0, autoResize = true } = projectObj ?? {};
  const properties = Object.entries(lastConnectionProperties).map(
    ([name, value]) => `<property${attribute('name', name)}>${hvoEscapeXMLText(String(value))}</property>`,
  );
  return [
    `<settings${Object.entries({ ...(sizeType && { sizeType }), origWidth, origHeight, autoResize })
      .map(([name, value]) => attribute(name, value))
      .join('')}>`,
    `<mode>${CONNECTOR_MODE ? 'flow' : 'mock'}</mode><fidelity>${fidelityType}</fidelity>${properties.join('')}</settings>`,
  ].join('');
}

function readPage(element: Element): QZ_Page {
  const { eid = '', pagename = '', parentpage = '', masterpage = '', navhide, folder, updatedsymbols = '' } = attributesOf(element);
  const page = Object.assign(new QZ_Page(), {
    eid,
    pageName: pagename,
    parentPage: parentpage,
    masterPage: masterpage,
    navHide: navhide === 'true',
    folder: folder === 'true',
    updatedSymbols: updatedsymbols.trim(),
  });
  page.createPageData();
  return page;
}

function writePage({ eid, pageName, parentPage, masterPage, navHide, folder, updatedSymbols }: QZ_Page): string {
  const attributes = { eid, pageName, parentPage, masterPage, navHide, folder, updatedSymbols };
  // Empty texts and false are left out, as `readPage` gives the same for a missing attribute.
  return `<page${Object.entries(attributes)
    .map(([name, value]) => (value ? attribute(name, value) : ''))
    .join('')}></page>`;
}

const attribute = (name: string, value: unknown) => ` ${name}="${hvoEscapeXMLAttr(String(value))}"`;

function readValue(text: string): string | number | boolean {
  if (text === 'true' || text === 'false') return text === 'true';
  // An empty text has to be held back, as `Number('')` is 0. '12' becomes 12, '1e3' becomes 1000,
  // and 'round' stays a text.
  return text === '' || Number.isNaN(Number(text)) ? text : Number(text);
}
