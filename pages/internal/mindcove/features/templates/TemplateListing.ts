/*
 * Fetches the templates that the dialog lists, a page at a time, from three sources: frame
 * templates, the store's board templates and those of the team. The tab, category, search text and
 * shape decide which source `fetchPage` asks. Frame templates go on from a cursor that the
 * previous page returned, while board templates are counted by offset. Changing the category or
 * the shape therefore restarts the listing.
 */
import { QZ_WireframeStoreManager } from '#common/managers.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { QZ_StoreTemplate } from '#common/records/stored-components.ts';
import { boardMode } from '#contract/store.ts';
import { PagedListing } from '#subjects/workspaces/PagedListing.ts';
import type { BoardController } from '../../canvas/BoardController.ts';
import { type BoardTemplate, type FrameKind, frameKinds, isFrameKind, listFrameTemplates, type TemplateShape } from './frame-templates.ts';
import { teamCall } from './team-call.ts';

export type TemplateTab = 'store' | 'team';

const BOARD_PAGE = 30;

/** The templates of one tab: those of a category, or what a search finds in all. */
export class TemplateListing extends PagedListing<BoardTemplate> {
  category = 'all';
  /** The shape of the frames whose templates are listed. */
  shape: TemplateShape = '';
  /**
   * Where the next page of frame templates begins, as the last fetch that was not aborted returned
   * it. Board and team pages leave it alone.
   */
  private cursor: number | undefined;

  constructor(
    readonly tab: TemplateTab,
    private readonly editor: BoardController,
    redraw: () => void,
  ) {
    super(redraw);
  }

  showCategory(category: string): Promise<void> {
    this.category = category;
    // A category and a search exclude each other, so choosing a category empties the search, and
    // the shape goes back to all.
    this.typed = '';
    this.shape = '';
    return this.restart();
  }

  showShape(shape: TemplateShape): Promise<void> {
    this.shape = shape;
    return this.restart();
  }

  protected async fetchPage(signal: AbortSignal): Promise<{ items: BoardTemplate[]; isLast: boolean }> {
    if (!QZ_UserSession.isSignedIn()) throw new Error('Sign in to use the templates.');
    const { editor, tab, category, searchText, shape } = this;
    // Only a frame category in the store tab without a search is listed by cursor. With a search
    // text the category no longer counts, and the boards are asked instead.
    if (tab === 'store' && !searchText && isFrameKind(category)) {
      // The first page ignores the cursor, which may still belong to another category or shape.
      const cursor = this.pages === 0 ? undefined : this.cursor;
      const { items, next } = await listFrameTemplates(editor, category, { shape, cursor });
      // An aborted fetch may finish after a newer one has begun; its cursor would make the newer
      // listing continue in the wrong place.
      if (!signal.aborted) this.cursor = next;
      return { items, isLast: next === undefined };
    }
    // Frames that match a search are fetched once, with the first page, up to 100 of each kind.
    // Asking again on later pages would list them twice. Only the boards decide whether more pages
    // follow.
    const [boards, ...frames] = await Promise.all([
      this.fetchPageOfBoards(),
      ...(tab === 'store' && searchText && this.pages === 0 ? this.findFrames() : []),
    ]);
    return { items: [...boards.items, ...frames.flat()], isLast: boards.isLast };
  }

  /** A search finds those of frames besides. Without them it still has those of boards. */
  private findFrames(): Promise<BoardTemplate[]>[] {
    const kinds = Object.keys(frameKinds) as FrameKind[];
    // Each kind catches its own failure and gives an empty list, so that one failed request does
    // not reject the whole page.
    return kinds.map((kind) =>
      listFrameTemplates(this.editor, kind, { q: this.searchText, limit: 100 }).then(
        ({ items }) => items,
        () => [],
      ),
    );
  }

  private async fetchPageOfBoards(): Promise<{ items: BoardTemplate[]; isLast: boolean }> {
    const rows = await (this.tab === 'team' ? this.fetchTeam() : this.fetchBoards());
    const items = rows.map((row) => new QZ_StoreTemplate().cast(row)).filter(({ modeType }) => modeType?.includes(boardMode));
    // The rows are counted before the filter. If 30 rows come and 5 are not for boards, 25 items
    // are shown and the listing still goes on; counting the items would end it too early.
    return { items, isLast: rows.length < BOARD_PAGE };
  }

  private async fetchBoards(): Promise<object[]> {
    const { searchText, category } = this;
    const { username } = QZ_UserSession.getUser();
    // Offset and length of the page: with `pages` at 2, the request starts at row 60 and asks for
    // 30.
    const [page, search] = [[this.pages * BOARD_PAGE, BOARD_PAGE] as const, [searchText !== '', searchText] as const];
    const within = searchText ? 'all' : category;
    return (await QZ_WireframeStoreManager.getTemplatesByOrder(within, boardMode, username, true, ...page, ...search, 'template')) ?? [];
  }

  private async fetchTeam(): Promise<object[]> {
    const { templates } = await teamCall('list', { q: this.searchText, offset: this.pages * BOARD_PAGE, limit: BOARD_PAGE });
    // The rows get the field names and the `Date` that the items carry, so `mine` becomes `isOwn`
    // before the cast.
    return (templates ?? []).map(({ mine, createDate, ...row }) => ({ ...row, isOwn: mine, createDate: new Date(createDate) }));
  }
}
