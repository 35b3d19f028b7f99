import { QZ_WireframeStoreManager } from '#common/managers.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { QZ_AIPromptBoxTemplate } from '#common/records/catalogue.ts';
import type { SkillTab } from '#contract/skills.ts';
import { PagedListing } from '../workspaces/PagedListing.ts';

const pageSize = 30;

export type ListedSkill = QZ_AIPromptBoxTemplate & { id: string };

/** The skills of one tab: those of a category, or what a search finds in all. */
export class SkillTabListing extends PagedListing<ListedSkill> {
  tab: SkillTab = 'public';
  /** Empty for all. */
  category = '';
  /** The search that is in effect; what is typed follows after a pause. */
  private sought = '';
  private pause = 0;

  constructor(
    private readonly drawAgain: () => void,
    /** Only skills that make one of these; without any, all. */
    readonly outputTypes: readonly string[],
  ) {
    super(drawAgain);
  }

  override get searchText(): string {
    return this.sought;
  }

  /** Searches after a pause. The list stays the same if the user types and takes it back. */
  override search(typed: string): void {
    clearTimeout(this.pause);
    this.typed = typed;
    this.drawAgain();
    if (typed.trim() === this.sought) return;
    this.pause = window.setTimeout(() => {
      this.sought = typed.trim();
      void this.restart();
    }, 400);
  }

  show(tab: SkillTab, category = ''): Promise<void> {
    clearTimeout(this.pause);
    this.tab = tab;
    this.category = category;
    this.typed = '';
    this.sought = '';
    return this.restart();
  }

  remove(id: string): void {
    this.items = this.items.filter((item) => item.id !== id);
    // What comes next has moved up by one.
    this.startIndex = Math.max(0, this.startIndex - 1);
  }

  protected override get busyText(): string {
    return this.searchText ? 'Searching...' : 'Loading skills...';
  }

  protected async fetchPage(): Promise<{ items: ListedSkill[]; isLast: boolean }> {
    const { tab, category, searchText, outputTypes, startIndex } = this;
    const listing = { tab, category, searchText, outputTypes: [...outputTypes] };
    const rows = await QZ_WireframeStoreManager.listAIPromptBoxTemplates(QZ_UserSession.getUser(), listing, startIndex, pageSize);
    return { items: rows.map((row) => new QZ_AIPromptBoxTemplate().cast({ ...row }) as ListedSkill), isLast: rows.length < pageSize };
  }
}
