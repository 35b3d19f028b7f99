/*
 * Asks the AI for a site map and turns the answer into pages. `generateSitemap` fetches and parses
 * the tree, then `takeSitemap` renames the first page after its root and adds a page for each node
 * below. `isGenerating` is set around the request, and the overview is redrawn at both ends so
 * that its bar can show the wait.
 */
import { problemText } from '#common/problems.ts';
import { confirm } from '#common/widgets/questions.ts';
import { parsedJSON } from '#contract/plain-data.ts';
import { notUsable } from '../../generating/fill-component.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';
import { QZ_PagePool } from '../../model/QZ_PagePool.ts';
import type { PageController } from './PageController.ts';

interface Drafted {
  readonly name: string;
  readonly children: readonly Drafted[];
}

/** The pages of a site as the AI sees them. */
export const generatingOperations = {
  /** Adds the pages that such a site needs. The first of them is the page that is there. */
  async generateSitemap(prompt: string): Promise<void> {
    const wanted = { prompt, designType: 'sitemap', instructions: 'Write it as: site map.' };
    let problem = '';
    this.isGenerating = true;
    this.overview?.redraw();
    try {
      const answer = await qz_main.rtc?.generateAIComp(wanted, undefined, 'QZ_TreeDiagram_ID');
      // `Object` turns a null or undefined result into an empty object, so an unreadable answer
      // ends in the `notUsable` error below and not in a failed destructuring.
      const { nodeData }: { nodeData?: Drafted } = Object(parsedJSON(String(answer?.data?.generatedtree)));
      if (!nodeData) throw new Error(notUsable);
      await this.takeSitemap(nodeData);
    } catch (error) {
      // A user who has ended it needs no word about that.
      if (Object(error).name !== 'AbortError') problem = problemText(error);
    }
    // Reset before the question, so that the bar shows no progress while the user decides.
    this.isGenerating = false;
    this.overview?.redraw();
    if (problem && (await confirm(problem, { action: 'Try again' }))) await this.generateSitemap(prompt);
  },

  async takeSitemap({ name, children }: Drafted): Promise<void> {
    if (!this.editor.admitsSiteMapChange()) return;
    const [home] = QZ_PagePool.getPages();
    if (home) await this.renamePage(home, name);
    // Goes depth first, because `takeNew` places a page behind its parent, which must be in the
    // pool by then. A root with A (holding A1) and B gives the order A, A1, B.
    const add = ({ name: pageName, children }: Drafted, parent?: QZ_Page) => {
      const page = QZ_PagePool.addNewPage();
      Object.assign(page, { pageName, parentPage: parent?.eid ?? '' });
      this.takeNew(page);
      for (const child of children) add(child, page);
    };
    for (const child of children) add(child);
    // One save covers all the added pages, since `takeNew` itself does not store.
    await this.storePages();
    if (this.shownView === 'sitemap') this.sitemapController?.open();
  },
} satisfies ThisType<PageController>;
