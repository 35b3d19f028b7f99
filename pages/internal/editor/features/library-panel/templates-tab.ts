/*
 * Gives the library panel a tab of templates and lists what its packs hold. Whether a frame gets
 * the tab is settled by a race between the service's categories and a timer, so a slow service
 * cannot hold up the panel. Categories become packs under prefixed ids, and the listing cuts the
 * prefix off again before it asks the service, so both sides must agree on it.
 */
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import type { TemplateCategory, TemplateReference } from '#contract/frame-templates.ts';
import {
  type TemplateSize,
  takesTemplates,
  QZ_FramePaletteTemplates as templates,
} from '../../canvas/project/frame-templates/FrameTemplates.ts';
import { allTemplates } from '../../components/base/library-frame.ts';
import type {
  LibraryConfig,
  LibraryItem,
  LibraryPage,
  LibraryRequest,
  LibraryTab,
  TemplatedFrameKind,
} from '../../components/library/LibraryProvider.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';

/** The content of a template's tile. */
export interface TemplatePayload {
  readonly template: TemplateReference;
}

/**
 * Object() turns null and undefined into an empty object, so that reading the field cannot throw.
 * Only its presence is checked, not its shape.
 */
export const isTemplate = (payload: unknown): payload is TemplatePayload => Object(payload).template !== undefined;

export const templatesTabId = 'templates';
/** The packs of other tabs may have the names of categories. */
const prefix = 'templates-';
const fitting = `${prefix}fits`;

/** How long the panel waits for the categories, in milliseconds; the longer time counts where templates matter most. */
const patience = 400;
/**
 * This is added to the shorter time: 400 and 1600 make 2000 milliseconds.
 */
const longPatience = 1600;

/** The tab with templates for a frame; undefined where it takes none, the service has none for it, or their categories come too late. */
export async function templatesTab(comp: QZ_Component, config: LibraryConfig, savedPack?: string): Promise<LibraryTab | undefined> {
  const { templates: frame, templatesAlways = false } = config;
  if (!frame || !takesTemplates(comp) || !QZ_UserSession.isSignedIn()) return undefined;
  const size = comp.getTemplateSize?.();
  // There are three outcomes: a tab, false when the service answers that it has nothing for this
  // user, and undefined when the request fails.
  const asked = templates.categories(frame, size).then(
    ({ categories, fits, staff }) =>
      (staff || categories.length > 0) && {
        ...buildTab(categories, savedPack, fits),
        staff,
        canSubmit: staff && comp.getTemplatePage !== undefined && !qz_main.FILEMODE,
      },
    () => undefined,
  );
  const wait = (time: number) => new Promise<undefined>((resolve) => setTimeout(resolve, time));
  // The timer gives undefined as a failure does. An answer that comes after it is dropped, and a
  // failure ends the wait at once.
  const tab = await Promise.race([asked, wait(patience + (templatesAlways ? longPatience : 0))]);
  // False is a definite answer and leaves the tab out even where templates always show. Undefined
  // leaves the question open, and there a tab without categories stands in.
  if (tab === false) return undefined;
  return tab ?? (templatesAlways ? buildTab([], savedPack) : undefined);
}

/**
 * The pack of all templates does not depend on the categories, so the tab has something to open
 * even with an empty list.
 */
function buildTab(categories: readonly TemplateCategory[], savedPack?: string, fits = false): LibraryTab {
  return {
    id: templatesTabId,
    label: 'Templates',
    searchRemote: true,
    searchPlaceholder: 'Search templates',
    savedPack,
    packs: [
      { id: allTemplates, name: 'All templates' },
      ...(fits ? [{ id: fitting, name: 'Fits this frame' }] : []),
      ...categories.map(({ id, name }) => ({ id: prefix + id, name })),
    ],
    tile: { size: [104, 136], hasCaption: true },
  };
}

/** A search goes through all categories. */
export async function listTemplates(
  frame: TemplatedFrameKind,
  size: TemplateSize | null | undefined,
  { pack, query, next }: LibraryRequest,
): Promise<LibraryPage> {
  // A pack "templates-plans" asks for the category "plans". With a query, neither category nor
  // shape is sent.
  const isCategory = !query && pack !== allTemplates && pack !== fitting;
  const found = await templates.list(frame, {
    ...(isCategory && { category: pack.slice(prefix.length) }),
    ...(!query && pack === fitting && { shape: 'fits' }),
    q: query,
    size,
    cursor: next === undefined ? undefined : Number(next),
  });
  const items = found.cards.map(
    ({ category, slug, v, name, group, thumb, isDraft }): LibraryItem<TemplatePayload> => ({
      label: isDraft ? `${name} (not published)` : name,
      thumb: templates.base(frame) + thumb,
      group: isCategory ? group : '',
      payload: { template: { frame, category, slug, v, name } },
    }),
  );
  // The panel keeps the cursor as a string and the service takes a number. The check is for
  // undefined, so a cursor of 0 would still count as a next page.
  return { items, next: found.next === undefined ? undefined : String(found.next) };
}
