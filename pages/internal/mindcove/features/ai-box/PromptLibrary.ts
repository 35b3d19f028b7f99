import { QZ_DashboardTemplateManager } from '#common/managers.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { guidGenerator } from '#common/utils/ids.ts';
import { boardCategories } from '#contract/store.ts';
import { PagedListing } from '#subjects/workspaces/PagedListing.ts';

const pageSize = 30;

/** A prompt of which there is a finished board too. */
export interface LibraryPrompt {
  readonly id: string;
  readonly name: string;
  readonly description: string;
  /** The prompt's categories, with commas between them. */
  readonly catType: string;
}

export const promptFilters: Readonly<Record<string, string>> = { all: 'All', ...boardCategories };

/** The prompts that go with the templates of boards. */
export class PromptLibrary extends PagedListing<LibraryPrompt> {
  filter = 'all';
  private readonly session = guidGenerator();

  choose(filter: string): Promise<void> {
    this.filter = filter;
    this.typed = '';
    return this.restart();
  }

  protected async fetchPage(): Promise<{ items: LibraryPrompt[]; isLast: boolean }> {
    const { filter, searchText, startIndex, session } = this;
    const query = { tag: 'board' as const, category: searchText ? 'all' : filter, searchText };
    const items = await QZ_DashboardTemplateManager.listTemplates(QZ_UserSession.getUser(), session, query, startIndex, pageSize);
    return { items, isLast: items.length < pageSize };
  }
}
