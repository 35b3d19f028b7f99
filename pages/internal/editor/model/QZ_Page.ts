import { assetURL } from '#common/records/asset-addresses.ts';
import { areOverlapping, type Box } from '#common/utils/geometry.ts';
import type { PageOutline } from '#contract/page-outline.ts';
import type { PageFrames } from '../components/sections/PageFrames.ts';
import { Arrivals, isLarge } from './Arrivals.ts';
import { ConnectorIndex } from './ConnectorIndex.ts';
import { LayerParts } from './LayerParts.ts';
import { levelsOf } from './levels.ts';
import { OrderedList } from './OrderedList.ts';
import type { QZ_Component } from './QZ_Component.ts';
import { QZ_GroupManager } from './QZ_GroupManager.ts';
import { QZ_PageData } from './QZ_PageData.ts';
import { isRoomInFrame, renderSoon } from './render-queue.ts';
import { writePage } from './saved/page-element.ts';
import { openPage, services } from './services.ts';
import { writeBrought, writeIfBrought } from './sharing/bringing.ts';
import { QZ_PositionUndo } from './undo/QZ_PositionUndo.ts';
import type { QZ_UndoDAO } from './undo/QZ_UndoDAO.ts';
import { joinStep } from './undo/step.ts';

/** A component that brings something to its page. */
export interface ArrivingComponent {
  /** Called when it has come to a page, however that happened. */
  cameTo(page: QZ_Page): void;
}

/** A component whose content depends on the view of its page. */
export interface ViewDependent {
  /** Another part of the page is in sight: for one that is so large that it draws only what lies there. */
  followViewport(): void;
  /** The page shows at another scale: for one that looks otherwise from afar. */
  followScale(): void;
  /** It was only drawn as it looks from afar. */
  readonly isDrawnAfar: boolean;
  /** And the page shows larger now. */
  readonly isOutgrown: boolean;
}

/** How many components that are out of view leave the canvas with one frame: the browser styles anew what is in each. */
const leavingAtOnce = 400;
/** Around the view no more than so many are drawn in place of their look from afar: each takes the browser long. */
const mostAhead = 24;

const nowhere: Box = { x: Number.NaN, y: Number.NaN, width: 0, height: 0 };

/** A page of the project with its components, or a folder that only orders other entries. */
export class QZ_Page {
  readonly NAME = 'Page';
  eid = '';
  pageName = '';
  /** The entry that this one stands under. */
  parentPage = '';
  folder = false;
  /** The page whose components show beneath this one's. */
  masterPage = '';
  /** Whether other pages use this one as their master. */
  master = false;
  navHide = false;
  /** The ids of symbols whose masters changed since the page was saved, joined by ",". */
  updatedSymbols = '';
  /** Which of the `updatedSymbols` the components show already. */
  appliedSymbols: readonly string[] = [];
  pagedata = new QZ_PageData();

  width = 0;
  height = 0;
  /** The page has the size settings below, not those of the project. */
  overrideSize = false;
  /** "sizeless", "custom", or the name of a preset. */
  sizeType = 'sizeless';
  overrideBackground = false;
  backgroundColor = '';
  autoResize = false;

  /** How many it had when the overview last asked. */
  comments = 0;
  /** When its picture was last known to be new. */
  pictureTime = Date.now();

  /** Nobody else hears what is done on it: it is no page of the project. */
  isDraft = false;
  loaded = false;
  /** Grows with each change: what was written of the page before is outdated. */
  changes = 0;
  private isChanged = false;
  revisionChanged = false;
  /** The user who holds the page, where only one may edit it at a time. */
  rtcEditor: string | null = null;
  rtcEditorName: string | null = null;

  readonly children = new OrderedList<QZ_Page>();
  /** The components as they lie above each other, bottom first. `place` changes the order. */
  readonly childComponents = new OrderedList<QZ_Component>();
  /** What the stored text tells of the components while it is read. */
  outline: PageOutline | null = null;
  /** The position in that order at which new components go in; -1 for the top. */
  layerLevel = -1;
  groupManager = new QZ_GroupManager(this);
  readonly connections = new ConnectorIndex(this);
  /** The frames of the page, once it has had one. */
  frames: PageFrames | null = null;
  readonly undo: QZ_UndoDAO[] = [];
  readonly redo: QZ_UndoDAO[] = [];
  /** What the stored page held that the model does not understand. It is written back as it came. */
  unread = nothingUnread();
  private readonly byEid = new Map<string, QZ_Component>();
  private readonly byCid = new Map<string, QZ_Component>();
  /** The `element`, once somebody has asked for that. */
  layer: HTMLElement | null = null;
  private parts: LayerParts | null = null;
  /** What has no place in the layer yet, the next one last. */
  private undrawn: QZ_Component[] = [];
  private readonly arrivals = new Arrivals();
  /** Only components that reach into it are drawn; without it, as in a picture, all are. */
  drawnArea: Readonly<Box> | null = null;
  /** Whether some of that was only drawn as it looks from afar: it comes as the user comes near. */
  hasDrawnAfar = false;

  /** Whether something is to be saved. */
  get changed(): boolean {
    return this.isChanged;
  }

  set changed(isChanged: boolean) {
    this.isChanged = isChanged;
    if (isChanged) this.changes++;
  }

  /** The size of the page, under the names that the project has for that of all pages. */
  get origWidth(): number {
    return this.width;
  }

  set origWidth(width: number) {
    this.width = width;
  }

  get origHeight(): number {
    return this.height;
  }

  set origHeight(height: number) {
    this.height = height;
  }

  /** The places of its components, also while these are on their way. */
  get boxes(): readonly Readonly<Box>[] {
    return this.outline?.boxes ?? this.childComponents.data;
  }

  getComponentByID(eid: string): QZ_Component | null {
    return this.byEid.get(eid) ?? null;
  }

  getComponentByCID(cid: string): QZ_Component | null {
    return this.byCid.get(cid) ?? null;
  }

  addComponent(component: QZ_Component): void {
    const top = this.childComponents.size();
    this.place(component, this.layerLevel === -1 ? top : Math.min(this.layerLevel, top));
  }

  removeComponent(eid: string): void {
    const component = this.byEid.get(eid);
    if (component) this.place(component, -1);
  }

  /** Gives a component its place among the others, 0 for the bottom; -1 takes it off the page. Inside an edit it can be undone. */
  place(component: QZ_Component, index: number): void {
    const old = component.onPage === this ? this.childComponents.getItemIndex(component) : -1;
    if (old === index) return;
    if (this === openPage() && !component.GENONLY) joinStep(new QZ_PositionUndo(component, old, index >= 0));
    if (old >= 0) this.childComponents.removeItemAt(old);
    if (index >= 0) this.childComponents.addItemAt(component, index);
    if (component.CONNECTOR && index === -1) this.connections.leave(component);
    else if (component.CONNECTOR) this.connections.follow(component);
    else if (index === -1 && !component.TRANSFORM) this.connections.lose(component);
    if (old === -1) this.take(component, index);
    if (index === -1) this.release(component);
    if (this.layer) services().editorController?.resizePageSoon?.();
    this.groupManager.regroup();
  }

  /** Takes over another order of the same components. */
  setOrder(order: readonly QZ_Component[]): void {
    for (const [index, component] of order.entries()) this.childComponents.setItemAt(component, index);
    this.groupManager.regroup();
  }

  /** The same order under the name that it has for the canvas, where frames lie in a layer of their own. */
  get stackOrder(): OrderedList<QZ_Component> {
    return this.childComponents;
  }

  /** The page's layer on the canvas with the elements of the components near the view, made when it is first asked for. */
  get element(): HTMLElement {
    const layer = this.beginLayer();
    this.drawFor(Number.POSITIVE_INFINITY);
    return layer;
  }

  /** The same layer before all is in it: `drawFor` goes on. */
  beginLayer(): HTMLElement {
    return this.layer ?? this.fill(Object.assign(document.createElement('div'), { id: `qzPage${this.eid}` }));
  }

  /** Whether its layer is on the canvas with all that belongs there. */
  get isInPlace(): boolean {
    return this.layer?.isConnected === true && this.undrawn.length === 0;
  }

  /**
   * The same for one whose layer may have been taken away: put back as it is, all that is in it would be laid out at once. One that is there
   * goes on where it was left.
   */
  beginAgain(): HTMLElement {
    if (this.layer?.isConnected) return this.layer;
    this.layer?.replaceChildren();
    return this.layer ? this.fill(this.layer) : this.beginLayer();
  }

  private fill(layer: HTMLElement): HTMLElement {
    const { data } = this.childComponents;
    const { drawnArea } = this;
    this.layer = layer;
    // A picture is painted once.
    this.parts = drawnArea && LayerParts.of(layer, data);
    this.renderNow();
    const large = data.filter(isLarge);
    this.undrawn = [...(drawnArea ? fromMiddle(large, drawnArea) : large), ...data.filter((component) => !isLarge(component))].reverse();
    return layer;
  }

  /** Whether what lies in different parts of the layer is stacked together, as if there were none. */
  hasJoinedParts = false;

  /** For so much that rises over all else that each could not leave its part by itself. */
  joinParts(areJoined: boolean): void {
    this.hasJoinedParts = areJoined && this.parts !== null;
    this.layer?.classList.toggle('has-joined-parts', this.hasJoinedParts);
  }

  /** How many components it has of which each takes the browser long. */
  get largeCount(): number {
    return this.childComponents.data.filter(isLarge).length;
  }

  /** Leaves those that are not drawn yet to `setDrawnArea`, which shows their places until then. */
  postponeLarge(): void {
    const { layer, undrawn, drawnArea } = this;
    const large = undrawn.filter(isLarge);
    if (!layer || large.length === 0) return;
    this.undrawn = undrawn.filter((component) => !isLarge(component));
    this.drawnArea = nowhere;
    for (const component of large) if (component.onPage === this) component.enter(layer);
    this.drawnArea = drawnArea;
    this.arrivals.await(large);
  }

  /** Whether components wait for their turn. */
  get isBehind(): boolean {
    return this.arrivals.isBehind;
  }

  /** Draws for so many milliseconds, or until so many elements have come. True once all is in the layer. */
  drawFor(time: number, elements = Number.POSITIVE_INFINITY): boolean {
    const end = performance.now() + time;
    let left = elements;
    while (this.layer && this.undrawn.length > 0) {
      const component = this.undrawn.pop();
      if (component?.onPage === this) component.enter(this.layer);
      if (component?.isDrawn) left -= 1 + component.element.querySelectorAll('*').length;
      if (this.undrawn.length === 0) this.frames?.clip.renderNow();
      else if (performance.now() > end || left < 0) return false;
    }
    return true;
  }

  /**
   * Draws what reaches into this part of the page, and leaves out the rest. What is `shown` is drawn first, and no more than so many others;
   * false while some are left. Of tables and the like only as many are drawn as the browser lays out in a frame, unless there is no limit.
   */
  setDrawnArea(drawnArea: Readonly<Box>, shown = drawnArea, others = Number.POSITIVE_INFINITY): boolean {
    this.drawnArea = drawnArea;
    if (!this.layer) return true;
    const components: Iterable<QZ_Component & Partial<ViewDependent>> = this.childComponents;
    const [inView, around, leaving]: [QZ_Component[], QZ_Component[], QZ_Component[]] = [[], [], []];
    const outgrown: QZ_Component[] = [];
    this.hasDrawnAfar = false;
    for (const component of components) {
      const { isNear, isDrawn } = component;
      this.hasDrawnAfar ||= isNear && component.isDrawnAfar === true;
      if (isNear && (!isDrawn || component.isOutgrown))
        (areOverlapping(component.outerBox, shown) ? inView : isDrawn ? outgrown : around).push(component);
      else if (isNear) component.followViewport?.();
      else if (isDrawn) leaving.push(component);
      else component.hidePlace?.();
    }
    if (outgrown.length <= mostAhead) around.push(...outgrown);
    if (others < Number.POSITIVE_INFINITY) {
      for (const component of leaving.slice(0, leavingAtOnce)) component.renderIfNear();
      const areAllThere = this.arrivals.bring(fromMiddle(inView, shown), around.slice(0, others));
      return areAllThere && around.length <= others && leaving.length <= leavingAtOnce;
    }
    this.arrivals.await([]);
    for (const component of [...leaving, ...inView, ...around]) component.renderIfNear();
    return true;
  }

  followScale(): void {
    // What is yet to be drawn begins with the right one.
    if (!this.layer) return;
    const components: Iterable<QZ_Component & Partial<ViewDependent>> = this.childComponents;
    for (const component of components) if (component.isDrawn) component.followScale?.();
  }

  /** The views that follow the page hear of it with the next frame. */
  redraw(): void {
    if (this.layer) renderSoon(this);
    this.frames?.clip.markAll();
  }

  /** Gives the components their levels. */
  stack(): void {
    const { data } = this.childComponents;
    const levels = levelsOf(data.map(({ level }) => level));
    for (const [index, component] of data.entries()) component.stackAt(levels[index] as number);
  }

  /** Lays the elements above each other. Moving them within the layer would load the frames in them anew. */
  renderNow(): void {
    const { layer, drawnArea, childComponents } = this;
    this.stack();
    this.parts ??= layer && drawnArea && LayerParts.ofGrown(layer, childComponents.data);
    this.parts?.arrange(childComponents.data);
    // What they are joined to may have come or gone, and a group may have other members.
    this.connections.updateAllConnections();
  }

  /** Back to the unloaded state: the page will be fetched again when it is next shown. */
  remove(): void {
    writeBrought();
    this.loaded = false;
    this.changed = false;
    this.changes++;
    this.revisionChanged = false;
    for (const component of this.childComponents) component.onPage = null;
    for (const list of [this.children.data, this.childComponents.data, this.undo, this.redo]) list.length = 0;
    this.byEid.clear();
    this.byCid.clear();
    this.connections.reset();
    this.groupManager = new QZ_GroupManager(this);
    this.outline = null;
    this.frames = null;
    this.unread = nothingUnread();
    this.layer?.remove();
    this.layer = null;
    this.parts = null;
    this.undrawn = [];
    this.arrivals.await([]);
    this.drawnArea = null;
  }

  /** The page's saved form. */
  formXML(): string {
    return writePage(this);
  }

  /** The saved page has these updates; the others stay due. */
  forgetSymbolUpdates(saved: readonly string[]): void {
    const isDue = (id: string) => !saved.includes(id);
    this.updatedSymbols = this.updatedSymbols.split(',').filter(isDue).join();
    this.appliedSymbols = this.appliedSymbols.filter(isDue);
  }

  createPageData(): void {
    const project = services().editorController?.projectObj;
    this.pagedata = Object.assign(new QZ_PageData(), { eid: this.eid, name: this.pageName });
    if (project) Object.assign(this.pagedata, { projectid: project.id, clientid: project.company });
  }

  /** Frees the page for other editors. */
  closeRTCEditor(): void {
    this.rtcEditor = null;
  }

  /** The page's picture, fetched anew each time. */
  get thumbnailURL(): string {
    return this.pictureURL.replace(/\d+$/, String(Date.now()));
  }

  /** The page's picture, fetched anew only when there is a new one. */
  get pictureURL(): string {
    const { company, id } = services().editorController?.projectObj ?? {};
    return `${assetURL.bucketPath(`company/${company}/projects/${id}/pages/${this.eid}/image/thumb/${this.eid}.png`)}?${this.pictureTime}`;
  }

  private take(component: QZ_Component & Partial<ArrivingComponent>, index: number): void {
    const { data } = this.childComponents;
    component.onPage = this;
    component.layerPart = this.parts?.partFor(data[index - 1], data[index + 1]) ?? null;
    component.cameTo?.(this);
    this.byEid.set(component.eid, component);
    this.byCid.set(component.cid, component);
    if (this.layer && isRoomInFrame()) component.enter(this.layer);
    else if (this.layer) component.enterSoon(this.layer);
  }

  private release(component: QZ_Component): void {
    writeIfBrought(component);
    component.moveToPart(null);
    component.onPage = null;
    component.clipTo('');
    this.byEid.delete(component.eid);
    this.byCid.delete(component.cid);
    if (this.layer) component.leaveLayer();
  }
}

/** What lies in the middle of the box comes first. */
function fromMiddle(components: readonly QZ_Component[], { x, y, width, height }: Box): readonly QZ_Component[] {
  const distanceOf = ({ outerBox: box }: QZ_Component) =>
    Math.hypot(box.x + box.width / 2 - x - width / 2, box.y + box.height / 2 - y - height / 2);
  const distances = new Map(components.map((component) => [component, distanceOf(component)]));
  return components.toSorted((one, other) => (distances.get(one) ?? 0) - (distances.get(other) ?? 0));
}

const nothingUnread = () => ({ attributes: '', settings: '', elements: '' });
