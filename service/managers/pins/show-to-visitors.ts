import { setImmediate as letOthersIn } from 'node:timers/promises';
import type { OpenPageRecord } from '#contract/records/PageRecord.ts';
import { Beside } from '../../base/Beside.ts';
import type { Service } from '../../Service.ts';
import type { VisitedProject } from '../../store/PublicLinks.ts';
import { pageForVisitors } from './for-visitors.ts';

/** In characters: a shorter page takes a moment, whatever it holds. */
const short = 2 ** 21;

/** `pageForVisitors` for a text of any length. Strangers ask for it as often as they like, so nobody else waits for a long one. */
export async function showToVisitors(
  service: Service,
  { enableComments }: Pick<VisitedProject, 'enableComments'>,
  data: string,
): Promise<string> {
  const visit = { enableComments };
  return data.length < short ? pageForVisitors(visit, data) : service.use(Beside).run('pageForVisitors', { visit, data });
}

/** A saved page as visitors get it. A long one never comes into this thread as a whole, as its text may take all memory. */
export async function showPageToVisitors(
  service: Service,
  project: VisitedProject,
  eid: string,
  takesCompressed = false,
): Promise<OpenPageRecord | null> {
  const { pages, database } = service;
  const { id, enableComments } = project;
  if (pages.sizeOf(project, eid) < short) {
    const page = pages.find(project, eid);
    return page && { ...page, data: pageForVisitors(project, page.data) };
  }
  const page = pages.findWithoutText(project, eid);
  if (!page) return null;
  const asked = { path: database.path, projectid: id, eid, visit: { enableComments }, takesCompressed };
  const text = await service.use(Beside).run('storedPageForVisitors', asked);
  return text && { ...page, ...text };
}

/** Of many, as in an export. Others have their turn in between. */
export async function eachForVisitors<Text extends { readonly data: string }>(
  service: Service,
  visit: Pick<VisitedProject, 'enableComments'>,
  texts: readonly Text[],
): Promise<Text[]> {
  const shown: Text[] = [];
  for (const text of texts) {
    shown.push({ ...text, data: await showToVisitors(service, visit, text.data) });
    await letOthersIn();
  }
  return shown;
}
