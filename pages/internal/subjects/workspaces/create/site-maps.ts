/*
 * Turns a stored site map project into a board. The first function checks the user's company, asks
 * for consent and hands the project to a controller; the second loads the project's data and notes
 * and writes them as the markup of one tree component. Between them sits a reader that turns the
 * stored XML into nested nodes, joining each note to its node by id.
 */
import { QZ_ProjectManager, QZ_SiteMapManager } from '#common/managers.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import type { QZ_Project } from '#common/records/QZ_Project.ts';
import { hvoEscapeXMLAttr } from '#common/utils/escaping.ts';
import { guidGenerator } from '#common/utils/ids.ts';
import { plainWords } from '#common/utils/plain-words.ts';
import { alert, confirm } from '#common/widgets/questions.ts';
import { normalizeNode, type Seed, treeForm } from '#contract/powerups/tree-diagram.ts';
import { flavours } from '#contract/powerups/tree-flavours.ts';
import type { DerezCreateController } from './DerezCreateController.ts';

// The application that drew site maps is no more. Its projects become boards.

/** Offers to make a board of the project, which stays as it is. */
export async function confirmSitemapConvert(project: QZ_Project, creator: () => Promise<DerezCreateController>): Promise<void> {
  // Checked before the question, so a user of another company gets only the notice and the
  // controller is never made.
  if (project.company !== QZ_UserSession.getUser().company) {
    await alert('Quazel SiteMap is shutting down soon. Only the owning team can convert this SiteMap project into a board.');
    return;
  }
  const isWanted = await confirm(
    'Quazel SiteMap is shutting down soon and this project can no longer be edited there. Convert it into a board with a sitemap frame? The original SiteMap project stays unchanged.',
  );
  // The controller is made only after a yes; declining costs nothing.
  if (isWanted) await (await creator()).launchMindcoveFromSitemap(project);
}

/** The component that shows the site map of such a project, as a page stores it. */
export async function siteMapFrame({ id, company, title }: QZ_Project): Promise<string> {
  // The project's data is required, so its failure rejects the whole call. Notes are extra: if
  // they cannot be listed, the map is still built with empty ones.
  const [{ data }, nodes] = await Promise.all([
    QZ_ProjectManager.getProjectInfoData(company, id),
    QZ_SiteMapManager.listNode_data(QZ_UserSession.getUser(), id).catch(() => []),
  ]);
  const notes = new Map(nodes.map((node) => [node.id, plainWords(node.notes)]));
  // Missing data is read as an empty text, which gives undefined and so ends in the error below.
  const root = readSiteMap(data ?? '', notes);
  if (!root) throw new Error(`The site map of “${title}” cannot be read.`);
  const tree = treeForm.write({ nodeData: normalizeNode(root, flavours.sitemap) });
  const properties = Object.entries({ treeData: tree, designType: 'sitemap', text: hvoEscapeXMLAttr(title) }).map(
    ([name, value]) => `<property name="${name}" type="String">${value}</property>`,
  );
  const frame = guidGenerator();
  return `<component type="QZ_TreeDiagram_ID" eid="${frame}" cid="${frame}" x="5000" y="5000" w="660" h="320"><settings>${properties.join('')}</settings></component>`;
}

/** Reads a site map; undefined for a text that is none. */
export function readSiteMap(text: string, notes: ReadonlyMap<string, string> = new Map()): Seed | undefined {
  // The parser does not throw on bad XML but describes the error in the document it returns, so
  // the root's name is what decides. Only the first node under the root becomes the top of the
  // tree.
  const { documentElement: map } = new DOMParser().parseFromString(text, 'text/xml');
  const [top] = map.localName === 'sitemap' ? childrenOf(map, 'node') : [];
  const read = (node: Element): Seed => {
    const given = (name: string) => node.getAttribute(name) ?? '';
    // Child nodes sit inside a wrapping "children" element; a node without one is a leaf with an
    // empty list.
    const [list] = childrenOf(node, 'children');
    return {
      id: given('id'),
      name: given('name'),
      url: given('url'),
      note: notes.get(given('id')) ?? '',
      backgroundColor: given('background-color'),
      children: list ? childrenOf(list, 'node').map(read) : [],
    };
  };
  return top && read(top);
}

/**
 * Looks at direct children only. A search through all descendants would lift grandchildren up a
 * level and flatten the tree.
 */
const childrenOf = (element: Element, name: string) => [...element.children].filter(({ localName }) => localName === name);
