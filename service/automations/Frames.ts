import type { UpdatableFrame } from '#contract/automations/calls.ts';
import type { SavedAutomation } from '#contract/automations/record.ts';
import { Beside } from '../base/Beside.ts';
import type { Service } from '../Service.ts';
import type { UserRow } from '../store/Accounts.ts';
import type { StoredText } from '../store/searched.ts';
import type { StoredDocument } from './stored-document.ts';

/** The most boards whose titles are remembered. */
const most = 1000;

/**
 * What automations can update on boards, as it was saved. Boards are large, so they are read beside, and the titles on them are remembered.
 * The caller has checked that the user may open the board.
 */
export class Frames {
  private readonly known = new Map<string, readonly UpdatableFrame[]>();

  constructor(private readonly service: Service) {}

  async list(boardId: string): Promise<readonly UpdatableFrame[]> {
    const frames = await this.service.use(Beside).run('framesIn', this.pagesOf(boardId));
    this.known.delete(boardId);
    this.known.set(boardId, frames);
    const [oldest = ''] = this.known.keys();
    if (this.known.size > most) this.known.delete(oldest);
    return frames;
  }

  documentsOf(boardId: string, itemId: string): Promise<readonly StoredDocument[]> {
    return this.service.use(Beside).run('documentsOf', { pages: this.pagesOf(boardId), itemId });
  }

  /** Has `titleOf` know these places of a user as they are now. A board that cannot be read has no titles. */
  async learn(user: UserRow, places: readonly SavedAutomation['in'][]): Promise<void> {
    const boards = new Set(places.flatMap(({ mode, boardId }) => (mode === 'item' && boardId ? [boardId] : [])));
    for (const board of boards) if (this.service.projects.find(user, board)) await this.list(board).catch(() => this.known.delete(board));
  }

  titleOf(boardId: string, itemId: string | undefined): string | undefined {
    return this.known.get(boardId)?.find(({ id }) => id === itemId)?.title;
  }

  private pagesOf(boardId: string): StoredText[] {
    const sql = 'SELECT data, compressedData FROM pages WHERE projectid = ? AND deleteDate IS NULL';
    return this.service.database.all<StoredText>(sql, boardId);
  }
}
