/*
 * Lets a power-up read the components of a page, lead the user to another page, handle the tracer
 * image and try out texts in a preview. Components go out as plain descriptions, whose `lid` is
 * the key by which `previewPage` takes its texts back. `loadPageComponents` notes in `pageBefore`
 * where the user was, and `showPageBefore` returns there once. That note is shared by the whole
 * module, not kept for each power-up.
 */
import { cutText } from '#contract/cut-text.ts';
import type { EditorController } from '#editor/canvas/EditorController.ts';
import { getCompText } from '#editor/components/base/layers.ts';
import { isGroup } from '#editor/model/PropertyStore.ts';
import type { QZ_Component } from '#editor/model/QZ_Component.ts';
import { QZ_PagePool } from '#editor/model/QZ_PagePool.ts';
import { type Asking, fail, succeed, textIn } from './asking.ts';
import { componentLinkId, ownText, startPreview } from './preview.ts';

/** The id of the page that was open before a power-up showed another one. */
let pageBefore: string | undefined;

/** Pages and what lies on them. */
export const pageAnswers = {
  // The type chooses the source: `all` and `powerup-i18n` give the components of the open page,
  // `powerup-selectedcomponent` waits for a click of the user, and anything else gives the present
  // selection.
  async getSelectedComponentsCallbackHandler({ editor, frame, powerup }: Asking, type = ''): Promise<unknown> {
    if (type === 'all' || type === 'powerup-i18n') return succeed((editor.page?.childComponents.data ?? []).map(describe));
    if (type !== 'powerup-selectedcomponent') return succeed(componentsOf(editor).map(describe));
    if (frame.place !== 'sidebar') return fail('A component can only be pointed at from the panel.');
    const picked = await editor.pickComponent(type, `Click on a component for ${powerup.name}`);
    if (!picked) return fail('No component was chosen.');
    // A picked group is answered with the components in it, as the selection is.
    return succeed((isGroup(picked) ? (editor.page?.groupManager.componentsOf([picked]) ?? []) : [picked]).map(describe));
  },

  listPages({ editor }: Asking): unknown {
    // Folders are left out, and pages with `navHide` are listed only when `EDITOR` is set.
    const pages = QZ_PagePool.getPages().data.filter(({ folder, navHide }) => !folder && (editor.EDITOR || !navHide));
    return pages.map((page) => ({ id: page.eid, name: page.pageName, isOpen: page === editor.page }));
  },

  async loadPageComponents({ editor }: Asking, pageId?: string): Promise<unknown> {
    if (!pageId) return { status: 'error', message: 'Page Loaded' };
    const page = QZ_PagePool.getPage(pageId);
    // The rule of `listPages` for hidden pages holds here too, since a page may send an id that it
    // was not offered.
    if (!page || (page.navHide && !editor.EDITOR)) return fail('There is no such page.');
    // Only the first departure is noted: going from A to B and then to C keeps A. It must come
    // before `viewPage`, after which the open page is another one.
    pageBefore ??= editor.page?.eid;
    await editor.viewPage(page);
    return succeed('Page Loaded');
  },

  isTraceImageSet: ({ editor }: Asking, options?: object) => succeed(tracerOf(editor, options) !== null),

  removeTraceImage({ editor }: Asking, options?: object): unknown {
    if (!editor.isEditing) return fail('Tracer can be removed only in editor mode.');
    const tracer = tracerOf(editor, options);
    tracer?.remove();
    return tracer ? succeed('Tracer removed successfully') : fail('Tracer not available for the page');
  },

  previewPage({ editor, frame, powerup }: Asking, options: object = {}): unknown {
    if (frame.place !== 'sidebar') return fail('A page can only be shown from the panel.');
    // `Object(...)` lets `Object.entries` work on whatever was sent. Entries whose value is not a
    // text are dropped in the next step.
    const texts = Object.entries(('texts' in options && Object(options.texts)) || {});
    const shown = new Map(texts.filter((entry): entry is [string, string] => typeof entry[1] === 'string'));
    const title = cutText(textIn(options, 'title'), 60);
    // Runs at any end of the preview, also when the user or another preview ends it, so that the
    // page does not go on believing that it is shown.
    const ended = () => frame.post({ method: 'refresh', data: { hasPreviewEnded: true } });
    startPreview(editor, title ? `${powerup.name}: ${title}` : powerup.name, shown, ended);
    return succeed();
  },

  cleanupPowerupData(): void {
    qz_main.powerupInterface?.cleanupPowerupData();
  },
};

/** Shows the page again from which a power-up has led away. */
export function showPageBefore(editor: EditorController): void {
  // The page may have been deleted meanwhile, or be open already; then the view stays. The note is
  // cleared in either case, so a second call does nothing.
  const page = pageBefore === undefined ? null : QZ_PagePool.getPage(pageBefore);
  pageBefore = undefined;
  if (page && page !== editor.page) void editor.viewPage(page);
}

const componentsOf = ({ page, selectedItems }: EditorController) => page?.groupManager.componentsOf(selectedItems) ?? [];

/**
 * `text` comes from `ownText`, which reads past a running preview: a power-up gets the stored
 * text, not the one it is trying out.
 */
const describe = (component: QZ_Component) => {
  const { cid, eid, NAME: type, x, y, width, height } = component;
  return { lid: componentLinkId(component), cid, eid, type, name: getCompText(component), text: ownText(component), x, y, width, height };
};

/**
 * Looks for the element of the page named in the options, or else of the open page. It is null
 * when the document has none.
 */
const tracerOf = ({ page }: EditorController, options?: object) =>
  document.getElementById(`qzPageTracer${textIn(options, 'pageId') || page?.eid}`);
