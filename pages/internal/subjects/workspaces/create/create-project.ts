import { QZ_PackManager, QZ_ProjectManager, QZ_WireframeStoreManager } from '#common/managers.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { writeCustomFont } from '#common/records/fonts.ts';
import { QZ_Project } from '#common/records/QZ_Project.ts';
import { shell } from '#common/shell.ts';
import { hvoEscapeXMLAttr } from '#common/utils/escaping.ts';
import { guidGenerator } from '#common/utils/ids.ts';
import { cutText } from '#contract/cut-text.ts';
import { longestTitle } from '#contract/records/ProjectRecord.ts';
import { type DBComponentRecord, withPages } from '#contract/records/SavedComponentRecord.ts';
import { blankProject, drawingTypes } from '../../files/kinds.ts';
import type { NamedSpace } from '../../notices/LogController.ts';
import { logs } from '../attempt.ts';
import { noteNewWireframe } from '../new-wireframe.ts';
import { blankWireframe, type Start } from './starts.ts';

/** The title of a project that the user has not named. */
export const defaultTitle = ({ name, size, tradeloft, powerupId }: Start): string =>
  powerupId ? 'Project' : size || tradeloft ? 'Wireframe' : name;

/** Makes a project with what it starts from and tells the members. Rejects with the reason, and leaves nothing behind then. */
export async function createProject(start: Start, typed: string, space: Pick<NamedSpace, 'id' | 'clientid'>): Promise<QZ_Project> {
  const project = await makeProject(start, typed, space);
  // The page may be left as soon as the project opens, so this is awaited.
  await logs().announceCreated(project).catch(reportError);
  return project;
}

/** Makes a project and tells nobody. `options` is JSON text; `id` is that of the new project. */
export async function makeProject(
  start: Start,
  typed: string,
  space: Pick<NamedSpace, 'id' | 'clientid'>,
  options = start.opensOn ? JSON.stringify({ opensOn: start.opensOn }) : '',
  id: string = guidGenerator(),
): Promise<QZ_Project> {
  const { kind, size, tradeloft, isTemplate, powerupId = '' } = start;
  const user = QZ_UserSession.getUser();
  const company = space.clientid || user.company;
  const category = tradeloft ? start.id : kind === 'board' ? '' : 'featured';
  const eid = guidGenerator();
  const page = isTemplate || start.components ? pageEntry(eid, start.name) : pagesOf(start.outline);
  const project = Object.assign(new QZ_Project(), {
    id,
    title: typed.trim() ? cutText(typed, longestTitle) : defaultTitle(start),
    creator: user.username,
    projectType: powerupId ? 'powerupproject' : 'uidrawing',
    powerupId,
    drawingType: drawingTypes[kind],
    category,
    company,
    spaceId: space.id,
    options,
    data: blankProject(kind, category, size)['project.xml'].replace('</qzproject>', (end) => page + end),
  });
  await QZ_ProjectManager.create(user, project);
  if ((start.id === blankWireframe.id || size) && !start.wish && !start.opening) noteNewWireframe(project.id);
  if (isTemplate || start.components)
    await fill(project, eid, start).catch(async (error) => {
      await withdraw(project);
      throw error;
    });
  // The project exists by now. It opens even if this step fails.
  const isFromPack = tradeloft || !['wire', 'ddoc'].includes(kind);
  if (isFromPack) await QZ_PackManager.createNewProjectFromPack(user, category, project.id).catch(reportError);
  else if (kind === 'wire')
    await QZ_ProjectManager.updateCategory(user, project.id, company, category, `${category}--||--1`).catch(reportError);
  return project;
}

/** The components of the start or its template become the first page, or a page for each of its screens; its uploaded fonts are those of the project. */
async function fill({ id, company, data: tree }: QZ_Project, eid: string, start: Start): Promise<void> {
  const template: Pick<DBComponentRecord, 'data' | 'screens' | 'customFonts'> | null = start.components
    ? { data: start.components }
    : await QZ_WireframeStoreManager.loadDBComponent(start.id, { id }, false);
  if (!template) throw new Error('This template is no longer in the store.');
  const user = QZ_UserSession.getUser();
  const screens = template.screens ?? [{ name: start.name, width: 0, height: 0, data: template.data }];
  const eids = screens.map((_, index) => (index === 0 ? eid : guidGenerator()));
  for (const [index, { name, width, height, data }] of screens.entries()) {
    const page = eids[index] as string;
    const size = width > 0 ? ` w="${width}" h="${height}" overrideSize="true" sizeType="custom"` : '';
    const children = `<settings></settings><children>${withPages(data, eids)}</children>`;
    await QZ_ProjectManager.savePage(user, {
      projectid: id,
      eid: page,
      name,
      data: `<component type="Page" eid="${page}"${size}>${children}</component>`,
    });
  }
  const fonts = template.customFonts?.map(writeCustomFont).join('');
  const pages = screens.map(({ name }, index) => pageEntry(eids[index] as string, name)).join('');
  const withPagesAndFonts = (tree ?? '')
    .replace(pageEntry(eid, start.name), () => pages)
    .replace('</qzproject>', (end) => (fonts ? `<qzfontcollection>${fonts}</qzfontcollection>${end}` : end));
  if (withPagesAndFonts !== tree) await QZ_ProjectManager.saveNew(user, { id, data: withPagesAndFonts });
  shell.requestPictures({ project: id, company, pages: eids }).catch(reportError);
}

const pageEntry = (eid: string, name: string, parent = '') =>
  `<page eid="${eid}" pageName="${hvoEscapeXMLAttr(name)}"${parent && ` parentPage="${parent}"`}></page>`;

/** Each line is a page under the last one before it that is indented less. */
function pagesOf(outline = ''): string {
  const above: string[] = [];
  const entry = (line: string) => {
    const depth = line.search(/\S/);
    const eid = guidGenerator();
    above.splice(depth, above.length, eid);
    return pageEntry(eid, line.trim(), above[depth - 1]);
  };
  return outline.split('\n').filter(Boolean).map(entry).join('');
}

/** Leaves nothing of a project that was just made. */
export async function withdraw({ id, company, spaceId }: QZ_Project): Promise<void> {
  const user = QZ_UserSession.getUser();
  try {
    await QZ_ProjectManager.moveToTrashCan(user, company, id);
    await QZ_ProjectManager.deleteProjectOnly(user, company, id, spaceId);
    await QZ_ProjectManager.deleteProject(user, company, id, spaceId);
  } catch {
    // Why it was to go is what the user needs to read, not what the clearing up has failed at.
  }
}
