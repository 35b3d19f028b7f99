import { Parser } from 'htmlparser2';
import type { ProjectRecord } from '#contract/records/ProjectRecord.ts';
import type { Edit, SavedPosition } from '#contract/rooms/edits.ts';
import { reorder, treeReordering } from '#contract/rooms/reorder.ts';
import { shallow } from '../../base/shallow.ts';
import { Refusal } from '../../Refusal.ts';
import type { Service } from '../../Service.ts';

/** The pages by their ids, in their order. */
type SiteMap = Map<string, { name: string; parent: string; isHidden: boolean }>;

/** Refuses a changed site map of an Editor who may not change it. What the others have done up to the text's position may be in it. */
export function checkSiteMap(service: Service, project: ProjectRecord, data: string, position?: SavedPosition): void {
  const known = siteMapFor(service, project, position);
  if (known && textOf(known) !== textOf(readStoredSiteMap(data))) throw new Refusal(refusal);
}

/**
 * Refuses a new page of an Editor who may not change the site map: one that is in no site map would join the project when somebody with the
 * right opens it.
 */
export function checkPage(service: Service, project: ProjectRecord, eid: string): void {
  if (siteMapFor(service, project)?.has(eid) === false) throw new Refusal(refusal);
}

const refusal = 'You may not change the site map in this project.';

/** The site map that the user has to leave as it is; nothing for one who may change it. */
function siteMapFor({ projects, edits }: Service, project: ProjectRecord, position?: SavedPosition): SiteMap | undefined {
  if (project.sharePerm?.canChangeSiteMap !== false) return undefined;
  const stored = readStoredSiteMap(projects.open(project).data);
  // A project without pages gets its first one from whoever opens it.
  if (stored.size === 0) return undefined;
  return edits
    .unsaved(project.id, '')
    .edits.filter(({ seq }) => !position || seq <= position.seq)
    .reduce(applyEdit, stored);
}

/** The site map of a project, with what its editors have done to it since it was saved. */
export function presentSiteMap({ projects, edits }: Service, project: ProjectRecord): SiteMap {
  return edits.unsaved(project.id, '').edits.reduce(applyEdit, readStoredSiteMap(projects.open(project).data));
}

export function readStoredSiteMap(xml: string): SiteMap {
  const pages: SiteMap = new Map();
  const onopentag = (tag: string, { eid = '', pagename, parentpage = '', navhide = '' }: Record<string, string | undefined>) => {
    if (tag !== 'page' && pagename === undefined) return;
    // A second page of one id must not pass for the first.
    pages.set(pages.has(eid) ? `${eid} ${pages.size}` : eid, {
      name: pagename ?? '',
      parent: parentpage,
      isHidden: navhide.toLowerCase() === 'true',
    });
  };
  new Parser(shallow({ onopentag }), { xmlMode: true, lowerCaseTags: true, lowerCaseAttributeNames: true }).end(xml);
  return pages;
}

function applyEdit(pages: SiteMap, edit: Edit): SiteMap {
  if (!('eid' in edit)) return pages;
  const page = pages.get(edit.eid);
  if (edit.cmd === 'addPage') pages.set(edit.eid, { name: edit.pageName, parent: edit.parentPage, isHidden: edit.navHide });
  if (edit.cmd === 'renamePage' && page) page.name = edit.pageName;
  if (edit.cmd === 'updatePageParent' && page) page.parent = edit.parentPage;
  if (edit.cmd === 'navHide' && page) page.isHidden = edit.navHide;
  const order = reorder([...pages.keys()], treeReordering(edit));
  return new Map(order.map((eid) => [eid, pages.get(eid) ?? { name: '', parent: '', isHidden: false }]));
}

/** Only the order among siblings counts, and of a name only what XML can hold. */
function textOf(pages: SiteMap): string {
  const siblings = new Map<string, number>();
  const lines = Array.from(pages, ([eid, { name, parent }]) => {
    siblings.set(parent, (siblings.get(parent) ?? 0) + 1);
    return JSON.stringify([eid, name.replace(/[\p{Cc}\p{Cs}\uFFFE\uFFFF]/gu, ''), parent, siblings.get(parent)]);
  });
  return lines.sort().join('');
}
