import './sitemap.css';
import { html, nothing } from 'lit';
import { icon } from '#common/icons.ts';
import { QZ_SiteMapManager } from '#common/managers.ts';
import { thumbnailAddress } from '#common/media/picture-address.ts';
import { tellProblem } from '#common/problems.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { htmlUnescape } from '#common/utils/escaping.ts';
import { toolButton } from '#common/widgets/controls.ts';
import type { NodeData } from '#contract/managers/QZ_SiteMapManager.ts';
import { QZ_PagePool } from '#editor/model/QZ_PagePool.ts';
import type { PageController } from '../PageController.ts';
import { isValidWebAddress, NodePanel } from './NodePanel.ts';
import type { QZ_Node } from './QZ_Node.ts';
import { SitemapTree, withAllBeneath } from './SitemapTree.ts';
import { SitemapView } from './SitemapView.ts';
import { sitemapOf } from './sitemap-xml.ts';

/** The pages of the project as a tree diagram, `pageController.sitemapController`. */
export class SitemapController extends SitemapTree {
  readonly view: SitemapView;
  /** Addresses, notes, icons and files by the ids of their nodes; missing until the service has answered. */
  nodeData: Map<string, NodeData> | undefined;
  isExportingSitemap = false;
  private panel: NodePanel | undefined;
  /** The node whose details were asked for last. */
  private wanted = '';

  constructor(readonly pages: PageController) {
    super();
    this.view = new SitemapView(this, pages.editor.lifetime);
  }

  get selectedNode(): QZ_Node | undefined {
    return this.panel && this.findNodebyID(this.panel.id);
  }

  open(): void {
    this.wanted = '';
    this.showPanel(undefined);
    this.view.CenterRootNode();
    this.setSiteMapView();
    // Notes are for members.
    if (!qz_main.PUBLIC) void this.fetchNodeData();
  }

  /** Builds the tree from the pages. They are changed in the page tree, so this one is read-only. */
  setSiteMapView(folded: ReadonlySet<string> = new Set()): void {
    const { id = '', title = '' } = this.pages.editor.projectObj ?? {};
    this.readonly = true;
    this.rootnode = sitemapOf({ id, title }, QZ_PagePool.getPageMapCollection());
    for (const node of withAllBeneath(this.rootnode)) {
      const { url = '', icon = '' } = this.nodeData?.get(node.id) ?? {};
      Object.assign(node, { url, icon });
      if (folded.has(node.id)) this.CollapseNode(node);
    }
    this.redrawTree();
  }

  /** Something has changed while the user looks: what is folded stays so. */
  followPages(): void {
    const folded = this.view.layout.nodes.filter(({ expcolstate }) => expcolstate === 'collapsed');
    this.setSiteMapView(new Set(folded.map(({ id }) => id)));
  }

  redrawTree(steady?: QZ_Node): void {
    this.view.positionTree(steady);
    this.redraw();
  }

  /** The bar and the side panel. */
  redraw(): void {
    this.pages.overview?.redraw();
  }

  /** The address of the file that was chosen for it, else of its page's picture; empty without either. */
  pictureOf({ id, thumbnail, thumbnailType }: QZ_Node): string {
    const chosen = thumbnail && thumbnailAddress(this.nodeData?.get(id)?.thumbnail ?? '');
    return chosen || (thumbnailType === 'page' && QZ_PagePool.getPage(id)?.pictureURL) || '';
  }

  toggleNode(node: QZ_Node): void {
    if (node.expcolstate === 'collapsed') this.ExpandNode(node);
    else this.CollapseNode(node);
    this.redrawTree(node);
  }

  /** Opens its address in the user's browser, or without one the side panel. */
  openNodeUrl(node: QZ_Node): void {
    const address = htmlUnescape(node.url);
    if (isValidWebAddress(address)) void qz_main.openURL?.(address);
    else if (!qz_main.PUBLIC) void this.openEditorSidebar(node);
  }

  /** Opens the details of a node as they are stored now: a co-editor may have written notes meanwhile. */
  async openEditorSidebar({ id }: QZ_Node): Promise<void> {
    this.wanted = id;
    // The node may be the one whose details are open.
    await this.panel?.keep();
    const problem = await this.fetchNodeData();
    if (id !== this.wanted) return;
    const node = this.findNodebyID(id);
    if (problem) tellProblem(problem);
    else if (node) this.showPanel(new NodePanel(this, node));
  }

  showPanel(panel: NodePanel | undefined): void {
    void this.panel?.leave();
    this.panel = panel;
    this.view.drawSoon();
    this.redraw();
  }

  async exportSiteMap(): Promise<void> {
    const draw = async () => (await import('./sitemap-picture.ts')).sitemapPicture(this.view.layout, (node) => this.pictureOf(node));
    this.isExportingSitemap = true;
    await (await this.pages.editor.use('exportController'))?.exportPicture('Export the sitemap', 'sitemap', draw);
    this.isExportingSitemap = false;
  }

  tools(): unknown {
    const { view } = this;
    return html`${toolButton('Zoom out', 'zoom-out', () => view.zoomBy(-1))}
      <button class="qz-btn is-plain sitemap-zoom" title="Full size" @click=${() => view.zoomToOriginal()}>${Math.round(view.zoom * 100)}%</button>
      ${toolButton('Zoom in', 'zoom-in', () => view.zoomBy(1))}
      <button class="qz-btn" id="qzSiteMapExportBtn" @click=${() => this.isExportingSitemap || this.exportSiteMap()}>${icon('download')}Export</button>`;
  }

  content(): unknown {
    return html`${this.view.holder}${this.selectedNode ? this.panel?.content() : nothing}`;
  }

  /** Answers what went wrong. The sitemap also stands without this. */
  private async fetchNodeData(): Promise<unknown> {
    try {
      const records = await QZ_SiteMapManager.listNode_data(QZ_UserSession.getUser(), this.rootnode.id);
      this.nodeData = new Map(records.map((data) => [data.id, data]));
      if (records.length > 0) this.followPages();
      return undefined;
    } catch (error) {
      return error;
    }
  }
}
