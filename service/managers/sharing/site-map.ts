import { Parser } from 'htmlparser2';
import type { ProjectRecord } from '../../../contract/records/ProjectRecord.ts';
import type { Edit, SavedPosition } from '../../../contract/rooms/edits.ts';
import { reorder, treeReordering } from '../../../contract/rooms/reorder.ts';
import { shallow } from '../../base/shallow.ts';
import { Refusal } from '../../Refusal.ts';
import type { Service } from '../../Service.ts';

/** What an Editor without `canChangeSiteMap` may not send to a room. */
export const siteMapEdits = ['addPage', 'delPage', 'renamePage', 'updatePageParent'] as const;

/** The pages by their ids, in their order. */
type SiteMap = Map<string, { name: string; parent: string }>;

/** Such an Editor saves only the site map that is stored, with what the others have done to it up to the text's position. */
export function checkSiteMap({ projects, edits }: Service, project: ProjectRecord, data: string, position?: SavedPosition): void {
  if (project.sharePerm?.canChangeSiteMap !== false) return;
  const stored = readSiteMap(projects.open(project).data);
  // A project without pages gets its first one from whoever opens it.
  if (stored.size === 0) return;
  const held = edits.unsaved(project.id, '').edits.filter(({ seq }) => !position || seq <= position.seq);
  if (textOf(held.reduce(applyEdit, stored)) !== textOf(readSiteMap(data)))
    throw new Refusal('You may not change the site map in this project.');
}

function readSiteMap(xml: string): SiteMap {
  const pages: SiteMap = new Map();
  const onopentag = (tag: string, { eid = '', pagename, parentpage = '' }: Record<string, string | undefined>) => {
    if (tag !== 'page' && pagename === undefined) return;
    // A second page of one id must not pass for the first.
    pages.set(pages.has(eid) ? `${eid} ${pages.size}` : eid, { name: pagename ?? '', parent: parentpage });
  };
  new Parser(shallow({ onopentag }), { xmlMode: true, lowerCaseTags: true, lowerCaseAttributeNames: true }).end(xml);
  return pages;
}

function applyEdit(pages: SiteMap, edit: Edit): SiteMap {
  if (!('eid' in edit)) return pages;
  const page = pages.get(edit.eid);
  if (edit.cmd === 'addPage') pages.set(edit.eid, { name: edit.pageName, parent: edit.parentPage });
  if (edit.cmd === 'renamePage' && page) page.name = edit.pageName;
  if (edit.cmd === 'updatePageParent' && page) page.parent = edit.parentPage;
  const order = reorder([...pages.keys()], treeReordering(edit));
  return new Map(order.map((eid) => [eid, pages.get(eid) ?? { name: '', parent: '' }]));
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
