import type { QZ_Component } from '../QZ_Component.ts';
import type { QZ_Page } from '../QZ_Page.ts';
import { readGroup, writeGroups } from './group-element.ts';
import { outerText, writeAttributes } from './markup.ts';

/** Fills a page from its saved form, whichever elements stand around the components; `create` makes the component of an element. */
export function readPage(page: QZ_Page, parent: Element, create: (element: Element) => QZ_Component): void {
  for (const child of parent.children) {
    const { localName } = child;
    if (localName === 'component' && child.getAttribute('type') === page.NAME) {
      for (const { name, value } of child.attributes) readAttribute(page, name, value);
      readPage(page, child, create);
    } else if (localName === 'component') addStored(page, create(child));
    else if (containers.has(localName.toLowerCase())) readPage(page, child, create);
    else if (localName === 'settings') page.unread.settings += [...child.children].map(outerText).join('');
    else if (!readGroup(child, page.groupManager)) page.unread.elements += outerText(child);
  }
}

const containers = new Set(['children', 'library', 'qzgrouplist']);

/** The XML of a page. `components` are the texts of its components, where they are written already. */
export function writePage(page: QZ_Page, components = page.childComponents.data.map(({ e2xml }) => e2xml.formXML())): string {
  const attributes = {
    type: page.NAME,
    eid: page.eid,
    w: page.width,
    h: page.height,
    overrideBackground: page.overrideBackground,
    backgroundColor: page.backgroundColor,
    autoresize: page.autoResize,
    folder: page.folder,
    navhide: page.navHide,
    masterpage: page.masterPage,
    ...((page.overrideSize || page.sizeType !== 'sizeless') && { overrideSize: page.overrideSize, sizeType: page.sizeType }),
  };
  const { unread } = page;
  return [
    `<component${writeAttributes(attributes)}${unread.attributes}><settings>${unread.settings}</settings><children>`,
    ...components,
    `</children>${writeGroups(page.groupManager)}${unread.elements}</component>`,
  ].join('');
}

/** The saved form of a page, with these on top of its components. */
export function withComponents(text: string, components: readonly QZ_Component[]): string {
  if (components.length === 0) return text;
  const end = text.lastIndexOf('</children>');
  return text.slice(0, end) + components.map(({ e2xml }) => e2xml.formXML()).join('') + text.slice(end);
}

/** The place in the page tree is the project's to tell: a page that was saved earlier may be wrong about it. */
const toldByProject = new Set(['type', 'eid', 'folder', 'navhide', 'masterpage', 'xmlns']);

function readAttribute(page: QZ_Page, name: string, value: string): void {
  const key = name.toLowerCase();
  if (key === 'w') page.width = Number.parseFloat(value) || 0;
  else if (key === 'h') page.height = Number.parseFloat(value) || 0;
  else if (key === 'overridebackground') page.overrideBackground = value === 'true';
  else if (key === 'backgroundcolor') page.backgroundColor = value;
  else if (key === 'overridesize') page.overrideSize = value === 'true';
  else if (key === 'sizetype') page.sizeType = value;
  else if (key === 'autoresize') page.autoResize = value === 'true';
  else if (!toldByProject.has(key)) page.unread.attributes += writeAttributes({ [name]: value });
}

/** A missing id or one that is taken is replaced, in every window by the same one, so that co-editors mean the same component. */
function addStored(page: QZ_Page, component: QZ_Component): void {
  const { eid, cid } = component;
  const fallback = `${page.eid}-${page.childComponents.size()}`;
  component.eid = unusedID(eid || cid || fallback, (id) => page.getComponentByID(id) !== null);
  component.cid = unusedID(cid || eid || fallback, (id) => page.getComponentByCID(id) !== null);
  page.addComponent(component);
}

export function unusedID(id: string, isTaken: (id: string) => boolean): string {
  let next = id;
  for (let count = 2; isTaken(next); count++) next = `${id}-${count}`;
  return next;
}
