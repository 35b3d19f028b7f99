import { areOverlapping, type Box, holds, overlapOf } from '#common/utils/geometry.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { announce } from '#common/widgets/announce.ts';
import { canFocus } from '#editor/canvas/modes/focusing.ts';
import { LinkStops } from '#editor/canvas/modes/LinkStops.ts';
import { openAddress } from '#editor/components/base/open-address.ts';
import { itemAt, playedBy } from '#editor/components/base/played.ts';
import { toldItems } from '#editor/components/base/told.ts';
import type { Frame } from '#editor/components/sections/Frame.ts';
import { outerBox } from '#editor/model/box-around.ts';
import { inRows } from '#editor/model/in-rows.ts';
import { type Action, actionsOf, type EventId } from '#editor/model/interactions.ts';
import { isGroup, type Owner } from '#editor/model/PropertyStore.ts';
import { QZ_PagePool } from '#editor/model/QZ_PagePool.ts';
import { isWatching } from '#editor/window/presenting.ts';
import type { BoardController } from '../../canvas/BoardController.ts';
import { findLinked, getRelativeDirection, type LinkDirection, linkIdOf, linkOf } from './board-links.ts';
import { HoverBar } from './HoverBar.ts';

const longestHistory = 50;
/** A slide is not shown larger than this. */
const largestSlide = 2;
/** In milliseconds. */
const glideTime = 450;

/** Follows the links of a board, `qz_main.linkController`. */
export class LinkController {
  /** The places from which internal links were followed, the oldest first. */
  readonly linkHistory: string[] = [];
  readonly hover: HoverBar;
  /** The target of the last link, until the user goes elsewhere. */
  private slide: Owner | null = null;
  private gliding = 0;

  constructor(private readonly editor: BoardController) {
    this.hover = new HoverBar(editor, this);
    new LinkStops(editor, {
      get isPlaying() {
        return editor.isViewing && !editor.CURRENTMODE && !isWatching();
      },
      follow: (source, event) => this.follow(source.owner, playedBy(source, event)),
    });
    for (const type of ['wheel', 'pointerdown']) {
      editor.canvas.holder.addEventListener(type, () => this.leaveSlide(), { signal: editor.lifetime, passive: true });
    }
  }

  click(event: MouseEvent): void {
    const [linked, ofItem] = [this.linkedAt(event), this.itemLinkAt(event)];
    const anchor = (event.target as Element).closest('.qzWFCompCls a[href]');
    if (anchor && !isWatching()) openAddress(anchor.getAttribute('href') ?? '');
    else if (ofItem) this.follow(...ofItem);
    else if (linked) this.openLink(linked);
  }

  /**
   * A finger hovers over nothing, so a tap on a power-up does what the bar offers there: it follows the link, or shows the component alone.
   * What can be pressed inside keeps the tap for itself.
   */
  tap(event: MouseEvent): void {
    const { editor } = this;
    const target = event.target as Element;
    const component = editor.loadedComponentAt(event);
    const isForContent = target.closest('a, button, input, select, textarea, label, .is-control, .is-item') !== null;
    if (!component || !canFocus(component) || isForContent) return;
    const linked = this.linkedAt(event);
    if (linked) this.openLink(linked);
    else if (!isWatching() && getComputedStyle(target).cursor !== 'pointer') void editor.enterFocusMode(component);
  }

  /** The list under the pointer with the link of its item there, if that has one. */
  private itemLinkAt(event: MouseEvent): [Owner, Action[]] | undefined {
    const owner = this.editor.loadedComponentAt(event);
    const item = owner ? itemAt(owner, event) : undefined;
    const actions = owner && item !== undefined ? playedBy({ owner, item }, 'qz_event_mouseclick') : [];
    return owner && actions.length > 0 ? [owner, actions] : undefined;
  }

  /** The component under the pointer, or a group around it, if it has a link. */
  linkedAt(event: MouseEvent): Owner | undefined {
    const component = this.editor.loadedComponentAt(event);
    return component ? [component, ...(component.onPage?.groupManager.withParents(component.GROUPID) ?? [])].find(linkOf) : undefined;
  }

  openLink(owner: Owner, event: EventId = 'qz_event_mouseclick'): void {
    this.follow(owner, actionsOf({ owner }, event));
  }

  private follow(owner: Owner, actions: readonly Action[]): void {
    if (isWatching()) return;
    for (const action of actions) {
      if (action.type === 'pagelink') this.showPage(action);
      if (action.type === 'weblink') openAddress(String(action.weburl ?? ''));
      if (action.type === 'complink') this.execCompLink(owner, action);
    }
  }

  /**
   * An arrow key follows the link that leads that way. Without one, right and down go on, and left and up go back. Where the board has no
   * links, they go through its sections as one reads them.
   */
  step(side: LinkDirection): void {
    if (isWatching()) return;
    const isOnward = side === 'isRight' || side === 'isBottom';
    if (this.internalLinks.length === 0) {
      this.stepThroughSections(isOnward ? 1 : -1);
      return;
    }
    const sources = this.slideLinks;
    const leads = (source: Owner) => {
      const target = findLinked(this.editor, linkOf(source)?.compid);
      return target !== null && getRelativeDirection(outerBox(source), outerBox(target))[side];
    };
    const first = isOnward && this.firstSlide;
    const source = sources.find(leads) ?? (isOnward ? sources[0] : undefined);
    if (first) this.show(first);
    else if (source) this.openLink(source);
    else if (!isOnward) this.goBackInHistory();
  }

  /** Goes to the next or the previous section; to the first if none fills much of the viewport. */
  private stepThroughSections(by: 1 | -1): void {
    const { editor } = this;
    const frames = editor.page?.frames?.childrenByFrame();
    const inside = new Set([...(frames?.values() ?? [])].flat());
    const sections = inRows([...(frames?.keys() ?? [])].filter((frame) => frame.isShown && !inside.has(frame)));
    const seen = editor.areaAround(0);
    const isLarge = (section: Box) => 3 * overlapOf(section, seen) > seen.width * seen.height;
    const shown = editor.focusComp ?? this.slide;
    const at = shown ? sections.indexOf(shown as Frame) : sections.findIndex(isLarge);
    const next = sections[at === -1 ? 0 : at + by];
    if (next) this.show(next);
  }

  addToLinkHistory(cid: string): void {
    const { linkHistory } = this;
    if (!findLinked(this.editor, cid) || linkHistory.at(-1) === cid) return;
    if (linkHistory.push(cid) > longestHistory) linkHistory.shift();
  }

  /** False when nothing is left to go back to. */
  goBackInHistory(): boolean {
    while (this.linkHistory.length > 0) {
      const target = findLinked(this.editor, this.linkHistory.pop());
      if (!target) continue;
      this.show(target);
      return true;
    }
    return false;
  }

  /** What is in sight, if only with its edge, and has an internal link. */
  filterComponentsInViewport(): Owner[] {
    const seen = this.editor.areaAround(0.5);
    return this.internalLinks.filter((owner) => areOverlapping(outerBox(owner), seen));
  }

  private get internalLinks(): Owner[] {
    const { page } = this.editor;
    const all = page ? [...page.childComponents.data.filter(({ isShown }) => isShown), ...page.groupManager.groups] : [];
    return all.filter((owner) => linkOf(owner)?.type === 'complink');
  }

  /**
   * The links of the slide on show, also while the view is still on its way there; without one, those in the viewport from the middle out.
   */
  private get slideLinks(): Owner[] {
    const { editor } = this;
    const slide = editor.focusComp ?? (this.slide && findLinked(editor, linkIdOf(this.slide)));
    if (slide) {
      const own = new Set(editor.withContents([slide]));
      return this.internalLinks.filter((owner) => own.has(owner));
    }
    const { x, y } = editor.viewCenter;
    const distance = (box: Box) => Math.hypot(box.x + box.width / 2 - x, box.y + box.height / 2 - y);
    return this.filterComponentsInViewport().sort((one, other) => distance(outerBox(one)) - distance(outerBox(other)));
  }

  /** The slide to begin with where several show at once: the one that no other leads to. */
  private get firstSlide(): Owner | undefined {
    const { internalLinks, editor } = this;
    if (editor.focusComp || this.slide) return undefined;
    const seen = editor.areaAround(0);
    const slides = internalLinks.filter((owner) => !isGroup(owner) && owner.SECTION && holds(seen, outerBox(owner)));
    const targets = new Set(internalLinks.map((owner) => linkOf(owner)?.compid));
    return slides.length > 1 ? slides.find((slide) => !targets.has(linkIdOf(slide))) : undefined;
  }

  private showPage({ pageid = '' }: Action): void {
    const page = QZ_PagePool.getPage(pageid);
    if (!page) display_ActionIndicator('The linked page no longer exists');
    else if (page.navHide && !this.editor.EDITOR) display_ActionIndicator('This page is hidden from view');
    else void this.editor.viewPage(page);
  }

  /** Going back from a button leads to the frame that it lies in. */
  private execCompLink(source: Owner, { compid }: Action): void {
    const target = findLinked(this.editor, compid);
    if (!target) {
      display_ActionIndicator('The linked component no longer exists');
      return;
    }
    const frame = isGroup(source) || source.SECTION ? undefined : source.onPage?.frames?.ownerOf(source);
    this.addToLinkHistory(linkIdOf(frame ?? source));
    this.show(target);
  }

  private show(target: Owner): void {
    const { editor } = this;
    this.hover.close();
    this.slide = target;
    announce(toldItems([target]));
    if (editor.focusMode && !isGroup(target)) return void editor.enterFocusMode(target);
    editor.exitFocusMode();
    const box = outerBox(target);
    const { width, height } = editor.areaAround(-editor.pageAreaPadding * 0.75);
    const fit = Math.min(largestSlide, editor.SCALE * Math.min(width / box.width, height / box.height));
    const scale = Math.floor(fit * 100) / 100;
    this.glide(box, !isGroup(target) && target.SECTION ? scale : Math.min(scale, editor.SCALE));
  }

  /** Place and zoom change together, and a further step goes on from where the view is. */
  private glide({ x, y, width, height }: Box, scale: number): void {
    const { editor } = this;
    const from = { ...editor.viewCenter, scale: editor.SCALE, time: performance.now() };
    const isAtOnce = matchMedia('(prefers-reduced-motion)').matches;
    const move = () => {
      if (editor.focusMode || editor.lifetime.aborted) return;
      const left = isAtOnce ? 0 : Math.max(0, 1 - (performance.now() - from.time) / glideTime) ** 3;
      const between = (start: number, end: number) => end + (start - end) * left;
      editor.zoomTo(between(from.scale, scale));
      editor.centerOn({ x: between(from.x, x + width / 2), y: between(from.y, y + height / 2) });
      if (left > 0) this.gliding = requestAnimationFrame(move);
    };
    cancelAnimationFrame(this.gliding);
    move();
  }

  private leaveSlide(): void {
    cancelAnimationFrame(this.gliding);
    this.slide = null;
  }
}

declare global {
  interface QZ_Main {
    linkController?: LinkController;
  }
}
