import type { Template, TemplatePage } from '#contract/automations/templates.ts';
import { AutomationProblem, automationCall } from '#subjects/automations/call.ts';

const pageLength = 24;

/** The templates of one tab, page by page, with what they are filtered by. */
export class Gallery {
  tab: 'quazel' | 'team' = 'quazel';
  /** Ids; empty for all. */
  category = '';
  app = '';
  query = '';
  cards: readonly Template[] = [];
  /** What the service last told of all that there are. */
  page: TemplatePage | null = null;
  loading: '' | 'new' | 'more' = '';
  failure = '';
  /** What was asked for last. */
  private key = '';
  private sequence = 0;

  /** `remember` gets every template that arrives. */
  constructor(
    private readonly remember: (templates: readonly Template[]) => void,
    private readonly redraw: () => void,
  ) {}

  private get keyNow(): string {
    return JSON.stringify([this.tab, this.category, this.app, this.query]);
  }

  /** Templates of a past visit may be old: the next drawing asks again. */
  forget(): void {
    this.key = '';
  }

  /** Asks where something else is wanted than was asked for. */
  follow(): void {
    if (this.key !== this.keyNow) void this.load();
  }

  get isWhole(): boolean {
    return this.page !== null && this.cards.length >= this.page.total;
  }

  async load(isMore = false): Promise<void> {
    if (isMore && (this.loading || this.isWhole || this.failure)) return;
    const number = ++this.sequence;
    this.key = this.keyNow;
    this.loading = isMore ? 'more' : 'new';
    this.failure = '';
    this.redraw();
    const { tab, category: cat, app, query: q } = this;
    try {
      const page = await automationCall('templates', { tab, cat, app, q, offset: isMore ? this.cards.length : 0, limit: pageLength });
      if (number !== this.sequence) return;
      this.remember(page.templates);
      this.page = page;
      this.cards = isMore ? [...this.cards, ...page.templates] : page.templates;
    } catch (error) {
      if (number !== this.sequence) return;
      this.failure = error instanceof AutomationProblem && error.isAnswer ? error.message : 'The templates did not load. Try again.';
    }
    this.loading = '';
    this.redraw();
  }
}
