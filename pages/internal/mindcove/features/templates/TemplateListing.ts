import { boardMode } from '../../../../../contract/store.ts';
import { QZ_WireframeStoreManager } from '../../../common/managers.ts';
import { QZ_UserSession } from '../../../common/QZ_UserSession.ts';
import { QZ_StoreTemplate } from '../../../common/records/stored-components.ts';
import { PagedListing } from '../../../subjects/workspaces/PagedListing.ts';
import { teamCall } from './team-call.ts';

export type Tab = 'store' | 'team';

const BOARD_PAGE = 30;

/** The templates of one tab: those of a category, or what a search finds in all. */
export class TemplateListing extends PagedListing<QZ_StoreTemplate> {
  category = 'all';

  constructor(
    readonly tab: Tab,
    redraw: () => void,
  ) {
    super(redraw);
  }

  showCategory(category: string): Promise<void> {
    Object.assign(this, { category, typed: '' });
    return this.restart();
  }

  protected async fetchPage(): Promise<{ items: QZ_StoreTemplate[]; isLast: boolean }> {
    if (!QZ_UserSession.isSignedIn()) throw new Error('Sign in to use the templates.');
    const rows = await (this.tab === 'team' ? this.fetchTeam() : this.fetchBoards());
    const items = rows.map((row) => new QZ_StoreTemplate().cast(row)).filter(({ modeType }) => modeType?.includes(boardMode));
    return { items, isLast: rows.length < BOARD_PAGE };
  }

  private async fetchBoards(): Promise<object[]> {
    const { searchText, category } = this;
    const { username } = QZ_UserSession.getUser();
    const [page, search] = [[this.pages * BOARD_PAGE, BOARD_PAGE] as const, [searchText !== '', searchText] as const];
    const within = searchText ? 'all' : category;
    return (await QZ_WireframeStoreManager.getTemplatesByOrder(within, boardMode, username, true, ...page, ...search, 'template')) ?? [];
  }

  private async fetchTeam(): Promise<object[]> {
    const { templates } = await teamCall('list', { q: this.searchText, offset: this.pages * BOARD_PAGE, limit: BOARD_PAGE });
    return (templates ?? []).map(({ mine, createDate, ...row }) => ({ ...row, isOwn: mine, createDate: new Date(createDate) }));
  }
}
