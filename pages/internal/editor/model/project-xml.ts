/*
 * Reads and writes the saved form of a whole project. Reading spreads it over the editor's
 * settings, the page pool and `projectSections`, and writing gathers it from the same three
 * places. Pages have just their attributes here, without content. Sections that this code does not
 * interpret are kept as text and written back after the pages.
 */
import { hvoEscapeXMLAttr, hvoEscapeXMLText } from '../../common/utils/escaping.ts';
import type { EditorController } from '../canvas/EditorController.ts';
import { outerText, parseMarkup } from './markup.ts';
import { QZ_Page } from './QZ_Page.ts';
import { QZ_PagePool } from './QZ_PagePool.ts';

/** Fills the editor with the settings and the pages that a project was saved with. */
export function readProjectXML(text: string, editor: EditorController): void {
  // The root may be a wrapper or the body of an HTML document, so the project is looked for
  // beneath it. Without one, the children of the root count as the sections.
  const root = parseMarkup(text);
  const project = root.querySelector('qzproject') ?? root;
  for (const element of project.children) {
    // The name is also the key in `projectSections`: a second section of the same name replaces
    // the first.
    const name = element.localName.toLowerCase();
    if (name === 'settings') readSettings(element, editor);
    else if (name === 'page') QZ_PagePool.addPage(readPage(element));
    else editor.projectSections.set(name, outerText(element));
  }
}

export function writeProjectXML(editor: EditorController): string {
  const pages = QZ_PagePool.getPages().data.map(writePage);
  return `<qzproject>${writeSettings(editor)}${pages.join('')}${[...editor.projectSections.values()].join('')}</qzproject>`;
}

/**
 * Modes and fidelities other than the known ones leave the editor as it is. Without a project
 * object the size is skipped, but what the child elements say is still taken.
 */
function readSettings(element: Element, editor: EditorController): void {
  for (const child of element.children) {
    const text = child.textContent.trim();
    if (child.localName === 'mode' && (text === 'flow' || text === 'mock')) editor.CONNECTOR_MODE = text === 'flow';
    if (child.localName === 'fidelity' && (text === 'wire' || text === 'sketch')) editor.fidelityType = text;
    const name = child.localName === 'property' && child.getAttribute('name');
    if (name) editor.lastConnectionProperties[name] = readValue(text);
  }
  const size = attributesOf(element);
  const { projectObj } = editor;
  if (!projectObj) return;
  // A missing type keeps the present one, whereas missing or unreadable measures become 0.
  if (size.sizetype) projectObj.sizeType = size.sizetype;
  projectObj.origWidth = Number(size.origwidth) || 0;
  projectObj.origHeight = Number(size.origheight) || 0;
  projectObj.autoResize = size.autoresize === 'true';
}

function writeSettings({ CONNECTOR_MODE, fidelityType, lastConnectionProperties, projectObj }: EditorController): string {
  const { sizeType = 'sizeless', origWidth = 0, origHeight = 0, autoResize = true } = projectObj ?? {};
  const properties = Object.entries(lastConnectionProperties).map(
    ([name, value]) => `<property${attribute('name', name)}>${hvoEscapeXMLText(String(value))}</property>`,
  );
  return [
    `<settings${Object.entries({ sizeType, origWidth, origHeight, autoResize })
      .map(([name, value]) => attribute(name, value))
      .join('')}>`,
    `<mode>${CONNECTOR_MODE ? 'flow' : 'mock'}</mode><fidelity>${fidelityType}</fidelity>${properties.join('')}</settings>`,
  ].join('');
}

function readPage(element: Element): QZ_Page {
  const { eid = '', pagename = '', parentpage = '', masterpage = '', navhide, folder, updatedsymbols = '' } = attributesOf(element);
  const page = Object.assign(new QZ_Page(), {
    ...{ eid, pageName: pagename, parentPage: parentpage, masterPage: masterpage },
    ...{ navHide: navhide === 'true', folder: folder === 'true', updatedSymbols: updatedsymbols.trim() },
  });
  page.createPageData();
  return page;
}

function writePage({ eid, pageName, parentPage, masterPage, navHide, folder, updatedSymbols }: QZ_Page): string {
  // Empty texts and false flags are not written. `readPage` gives the same values for missing
  // attributes, so nothing is lost.
  const attributes = { eid, pageName, parentPage, masterPage, navHide, folder, updatedSymbols };
  return `<page${Object.entries(attributes)
    .map(([name, value]) => (value ? attribute(name, value) : ''))
    .join('')}></page>`;
}

/** By names in lower case: texts that were once parsed as HTML have lost their capitals. */
const attributesOf = (element: Element): Partial<Record<string, string>> =>
  Object.fromEntries([...element.attributes].map(({ name, value }) => [name.toLowerCase(), value]));

const attribute = (name: string, value: unknown) => ` ${name}="${hvoEscapeXMLAttr(String(value))}"`;

/**
 * Gives a connection property back its type: "true" becomes true and "12.5" becomes 12.5. The
 * empty text is checked first, as `Number('')` would make it 0.
 */
function readValue(text: string): string | number | boolean {
  if (text === 'true' || text === 'false') return text === 'true';
  return text === '' || Number.isNaN(Number(text)) ? text : Number(text);
}
