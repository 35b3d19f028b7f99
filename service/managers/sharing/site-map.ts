import type { ProjectRecord } from '../../../contract/records/ProjectRecord.ts';
import { Refusal } from '../../Refusal.ts';
import type { Service } from '../../Service.ts';

/** What an Editor without `canChangeSiteMap` may not send to a room. */
export const siteMapEdits = ['addPage', 'delPage', 'renamePage', 'updatePageParent'] as const;

/** Answers the check of a project XML that is to be saved now: such an Editor stores other pages only to store what others have changed. */
export function guardSiteMap({ projects, edits }: Service, project: ProjectRecord): (data: string) => string {
  const isFree =
    project.sharePerm?.canChangeSiteMap !== false ||
    edits.unsaved(project.id, '').edits.some(({ cmd }) => siteMapEdits.some((each) => each === cmd));
  return (data) => {
    const stored = isFree ? '' : pagesOf(projects.open(project).data);
    if (stored && stored !== pagesOf(data)) throw new Refusal('You may not change the site map in this project.');
    return data;
  };
}

/** Each page with its place among its siblings. Empty for a project without pages, and for the XML of a version that names them otherwise. */
function pagesOf(xml: string): string {
  const siblings = new Map<string, number>();
  const pages = Array.from(xml.matchAll(/<page\s[^<>]*/g), ([page]) => {
    const [eid, name, parent = ''] = [/\seid="([^"]+)"/, /\spageName="([^"]+)"/, /\sparentPage="([^"]+)"/].map(
      (each) => each.exec(page)?.[1],
    );
    if (!eid && !name) return '';
    siblings.set(parent, (siblings.get(parent) ?? 0) + 1);
    return JSON.stringify([eid, name, parent, siblings.get(parent)]);
  });
  return pages.sort().join('');
}
