/*
 * Turns a query from outside into a look-up, a rearrangement or a save, and answers with a plain
 * record. Except for `savework`, the handlers first settle which page is meant: the one named in
 * the query, else the open one. Ids are then resolved to components on that page, and the helpers
 * for clusters, search and arranging do the real work. Ids, groups and page names come in loosely
 * typed, so they are tested or converted here. A missing page or an unknown id leads to an answer,
 * not to an exception.
 */
import { isLibraryID } from '#common/media/picture-address.ts';
import { htmlEncode } from '#common/utils/escaping.ts';
import { rest, restUntilPause } from '#common/widgets/lost-words.ts';
import type { QueryAnswer, QueryName, RoomQuery } from '#contract/rooms/queries.ts';
import { pagePresetArray } from '#subjects/files/page-presets.ts';
import type { EditorController } from '../canvas/EditorController.ts';
import type { Generated } from '../components/base/GeneratingToolbar.ts';
import { sizeSettingsOf } from '../model/page-size.ts';
import type { QZ_Component } from '../model/QZ_Component.ts';
import type { QZ_Page } from '../model/QZ_Page.ts';
import { QZ_PagePool } from '../model/QZ_PagePool.ts';
import { projectMembers } from '../powerups/base/project.ts';
import { clusterOf, componentsIn, referenceOf } from './about.ts';
import { type Arrangement, arrangeBoard, type ItemToArrange } from './board/arrange.ts';
import { textOf } from './board/lines.ts';
import type { PackForm } from './board/pack.ts';
import { grepBoard, searchBoardComponents } from './board/search.ts';
import { obstacleIn } from './obstacle.ts';

/**
 * Some handlers answer at once and others with a promise, so a caller has to await the answer in
 * either case.
 */
type Answering = (editor: EditorController, query: RoomQuery) => QueryAnswer | Promise<QueryAnswer>;

/**
 * This one object is shared by several answers. Spread it to add fields; changing it would change
 * later answers too.
 */
const failed: QueryAnswer = { ok: false };

/** The answers of this window to questions of an assistant about the page on which it was asked. */
export const queries: Readonly<Record<QueryName, Answering>> = {
  // The `cid` goes back with success and failure alike, so the asker can match the answer to its
  // question. Only a literal `true` in `forProto` counts.
  modifydata(editor, { cid, forProto, page }) {
    const component = askedPage(editor, page)?.getComponentByCID(String(cid));
    return component ? { cid, ...readComponentModifyData(component, forProto === true) } : { ...failed, cid };
  },

  async boardsearch(editor, query) {
    // A page name wins over a page id. A name that fits no page gives the empty answer below and
    // does not fall back to the open page.
    const page = typeof query.pageName === 'string' ? pageCalled(query.pageName) : askedPage(editor, query.page);
    if (page && !page.loaded) await editor.loadPage(page);
    if (!page) return { ok: false, total: 0, truncated: false, components: [] };
    const pattern = query.pattern ?? query.query;
    // A question about the whole board comes before any pattern. Its answer also names the
    // project's members and, outside of idea mode, the pages around.
    if (query.isWhole === true) {
      const people = projectMembers().map(({ name }) => name);
      return { ...searchBoardComponents(page, query, await namesOfFiles(editor, page)), ...pagesAround(editor, page), people };
    }
    // Without a pattern, or with a `cid`, the query goes to the component search as it is. An
    // empty string counts as no pattern here.
    if (!pattern || query.cid) return searchBoardComponents(page, query);
    // The count is renamed, so that it is called `total` as in the empty answer above.
    const { totalComponents: total, ...found } = grepBoard(page, { ...query, pattern });
    return { ...found, total };
  },

  // If no reference can be made of the components, the answer lists their types instead, or is a
  // plain failure if none were found.
  referencedata(editor, { cids, page }) {
    const components = namedIn(askedPage(editor, page), cids);
    const data = referenceOf(components);
    return data ? { ok: true, ...data } : artifactsOnly(components);
  },

  // A cluster without `compdata` still passes on what it says, but with `ok` false. The ids are
  // resolved without the groups around them.
  modifycluster(editor, { cids, page }) {
    const cluster = clusterOf(namedIn(askedPage(editor, page), cids, { withGroupsAround: false }));
    return cluster ? { ok: 'compdata' in cluster, ...cluster } : failed;
  },

  async arrange(editor, { groups, page: asked }) {
    const { draggedComponents } = editor;
    const page = askedPage(editor, asked);
    // What somebody else holds, and what this user may only look at, stays as it is.
    const problem = obstacleIn(editor);
    // The check stands before any heading is made, so a refused request leaves the page as it was.
    if (!page || problem) return { ...failed, problem };
    // Each entry holds a list of component ids, hence the `flat`. Without a live connection
    // nothing counts as locked.
    const others = [...(qz_main.rtc?.lockedComponents.values() ?? [])].flat();
    // Ids that are not on this page drop out, as others may be holding things elsewhere.
    const held = [...draggedComponents, ...others.flatMap((cid) => page.getComponentByCID(cid) ?? [])];
    const arrangement = readArrangement(groups);
    const headings = new Map<string, QZ_Component>();
    // Making a component is asynchronous and arranging is not, so the headings are made first and
    // handed over by title.
    for (const { title } of arrangement.groups) {
      const heading = title && (await editor.newComponent('QZ_Text'));
      if (heading) headings.set(title, Object.assign(heading, { text: htmlEncode(title), fontSize: 18, fontWeight: 'bold' }));
    }
    // Without a fixed size the screen is unbounded on both sides. In idea mode no screen is passed
    // at all.
    const { width, height } = editor.fixedPageSize ?? { width: Number.POSITIVE_INFINITY, height: Number.POSITIVE_INFINITY };
    const screen = qz_main.IDEAMODE ? undefined : { x: 0, y: 0, width, height };
    const arranged = arrangeBoard(page, arrangement, held, headings, screen);
    editor.resizePage();
    if (arranged.moved.length > 0) editor.saveUnasked();
    return { ...arranged };
  },

  /** Somebody copies the project, or takes it away from this user: that is to have what is only being written, too. */
  async savework(editor, { goesOn }) {
    // Saving comes first in both cases, and `ok` tells of this save alone. If the user goes on
    // working, nothing is closed.
    const ok = await editor.saveNow();
    if (goesOn) return { ok };
    // The field closes only now, and the next letters are no commands.
    if (editor.isWriting) restUntilPause(rest);
    await editor.finishWork();
    return { ok };
  },
};

/** The page that a question names, or the open one. */
const askedPage = ({ page }: EditorController, eid: unknown): QZ_Page | null => (typeof eid === 'string' ? QZ_PagePool.getPage(eid) : page);

/**
 * The match is exact and skips folders. Of two pages with the same name the first one is taken.
 */
const pageCalled = (name: string) => QZ_PagePool.getPages().data.find(({ folder, pageName }) => !folder && pageName === name);

/** A board has one page, whose name nobody sees. */
function pagesAround({ projectObj }: EditorController, page: QZ_Page) {
  if (qz_main.IDEAMODE) return {};
  const { sizeType, origWidth: width, origHeight: height } = sizeSettingsOf(page, projectObj);
  const device = pagePresetArray.find(({ value }) => value === sizeType)?.text;
  // A page of type `custom` with 800 by 600 gives `size: { width: 800, height: 600 }` without a
  // device; a `sizeless` one gives no `size` at all.
  return {
    page: page.pageName,
    pages: QZ_PagePool.getPages().data.flatMap((each) => (each.folder ? [] : each.pageName)),
    ...(sizeType !== 'sizeless' && { size: { width, height, ...(device && sizeType !== 'custom' && { device }) } }),
  };
}

/** What the files of the project's library are called. */
async function namesOfFiles(editor: EditorController, page: QZ_Page): Promise<(file: string) => string | undefined> {
  // The library is fetched only if something on the page refers to it. The two fields are read by
  // name, since not every component has them.
  const usesFiles = page.childComponents.data.some((each) =>
    isLibraryID(String(Reflect.get(each, 'imageID') ?? Reflect.get(each, 'fileID') ?? '')),
  );
  const library = usesFiles ? await editor.use('imageController') : undefined;
  await library?.listImages();
  // The search calls this without waiting, so the list has to be loaded before. Without a library
  // every name is undefined.
  return (file) => library?.getImageByID('', file)?.name;
}

/** All that is needed to have the AI change a component. */
function readComponentModifyData(component: QZ_Component, isForPrototype: boolean): QueryAnswer {
  const { eid: componentId, NAME: componentType, generatedContent } = component as Generated;
  // The prompt comes either as plain text or as an object that also carries an image and data.
  // Both are brought into one form in the next line.
  const asked = component.MODIFYAI ? (component as Generated).getModifyPrompt?.('') : undefined;
  const { prompt: modifyPrompt = '', imageurl: modifyImageUrl, modifyData } = typeof asked === 'object' ? asked : { prompt: asked };
  const own = (component as Generated).getReadData?.() ?? undefined;
  // What the component itself offers wins, even an empty string. Generated content or plain text
  // steps in only for a prototype or for a component that the AI cannot modify.
  const readData = own ?? (isForPrototype || !component.MODIFYAI ? (generatedContent ?? textOf(component)) : undefined);
  return {
    ok: component.MODIFYAI || readData !== undefined,
    componentId,
    componentType,
    modifyPrompt,
    ...(modifyImageUrl && { modifyImageUrl }),
    ...(modifyData && { modifyData }),
    ...(readData !== undefined && { readData }),
  };
}

/**
 * Anything but a list counts as no ids, and ids not found on the page are dropped silently.
 */
const namedIn = (page: EditorController['page'], cids: unknown, around?: Parameters<typeof componentsIn>[1]) =>
  componentsIn(
    (Array.isArray(cids) ? cids : []).flatMap((cid) => page?.getComponentByCID(String(cid)) ?? []),
    around,
  );

/** Designs of their own are no part of a screen. */
const artifactsOnly = (components: readonly QZ_Component[]): QueryAnswer =>
  components.length > 0 ? { ...failed, artifactsOnly: true, excludedTypes: [...new Set(components.map(({ NAME }) => NAME))] } : failed;

/** A list of groups, each with its `items` or a list of these. */
function readArrangement(groups: unknown): Arrangement {
  // `[["a", 5], { title: " To do ", form: "row", items: [{ cid: "b" }] }]` becomes two groups: one
  // with only the item "a", and one titled "To do", in a row, with the item "b". The 5 is neither
  // an id nor an object with one, so it is dropped.
  const listed = Array.isArray(groups) ? groups : [];
  // `Object(…)` turns null and undefined into an empty object, so reading a field of a malformed
  // group does not throw.
  const itemsOf = (group: unknown): unknown[] => (Array.isArray(group) ? group : (Object(group).items ?? []));
  const isItem = (item: unknown): item is ItemToArrange => typeof item === 'string' || typeof Object(item).cid === 'string';
  const titled = ({ title }: { title?: unknown }) => (typeof title === 'string' && title.trim() ? { title: title.trim() } : {});
  const formed = ({ form }: { form?: unknown }) => (form === 'row' || form === 'column' ? { form: form as PackForm } : {});
  return {
    groups: listed.map((group) => ({ ...titled(Object(group)), ...formed(Object(group)), items: itemsOf(group).filter(isItem) })),
  };
}
