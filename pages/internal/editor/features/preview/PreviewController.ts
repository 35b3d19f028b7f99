import { isWatching } from '#editor/window/presenting.ts';
import './preview.css';
import { html, nothing } from 'lit';
import { icon } from '#common/icons.ts';
import type { Box } from '#common/utils/geometry.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { checkBox, toolButton } from '#common/widgets/controls.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { LinkStops } from '../../canvas/modes/LinkStops.ts';
import { hasItems, itemsOf } from '../../components/base/items.ts';
import { isSameSource, isShown, isUnder, linksOn, shownBox, sourcesAt } from '../../components/base/link-sources.ts';
import { openAddress } from '../../components/base/open-address.ts';
import { playedBy } from '../../components/base/played.ts';
import { type Action, type ActionSource, actionTarget, type EventId, effectsOf } from '../../model/interactions.ts';
import { isGroup } from '../../model/PropertyStore.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import type { QZ_Group } from '../../model/QZ_Group.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';
import { QZ_PagePool } from '../../model/QZ_PagePool.ts';
import { PreviewStage } from './PreviewStage.ts';

const flashTime = 500;

/** A component whose links are no elements of the page. */
export interface LinkHolder {
  /** The target of a link in the content, at the position of a click. */
  linkAt(event: MouseEvent): string | undefined;
}

const linkIn = (component: (QZ_Component & Partial<LinkHolder>) | null, event: MouseEvent) => component?.linkAt?.(event);

/** Plays the prototype, `qz_main.previewController`. */
export class PreviewController {
  /** Whether the links flash when a page opens and after a click beside them. */
  showLinks = true;
  /** Notes about the page are no part of what it will be: they come when they are asked for. */
  showAnnotations = false;
  private readonly stage = new PreviewStage();
  /** The pages that are being played; others start afresh. */
  private played: readonly QZ_Page[] | null = null;
  private hovered: ActionSource[] = [];
  private highlightViewerLinks: HTMLElement[] = [];
  private flashTimer = 0;
  private readonly flashing = new Set<QZ_Component>();

  constructor(private readonly editor: EditorController) {
    const { holder } = editor.canvas;
    const options = { signal: editor.lifetime };
    holder.addEventListener('pointermove', (event) => this.hover(event), options);
    holder.addEventListener('pointerleave', () => this.hover(), options);
    new LinkStops(editor, this);
  }

  /** The one group that viewers see, on a page that has such a group. */
  get primaryContainerGroup(): QZ_Group | undefined {
    return this.editor.page?.groupManager.groups.find(({ primary }) => primary);
  }

  /** Comments, documents and code want the clicks for themselves, and a user who follows a presentation only watches. */
  get isPlaying(): boolean {
    const { isViewing, CURRENTMODE } = this.editor;
    return isViewing && !CURRENTMODE && !isWatching();
  }

  /** Follows the page and the mode of the window. */
  toggleLinks(): void {
    const { loadedPages, pageloaded, isEditing, SPECMODE, RENDER } = this.editor;
    const pages = pageloaded && !isEditing && !SPECMODE && !RENDER ? loadedPages : null;
    this.hideLinkHighlights();
    if (pages === this.played) return;
    this.played = pages;
    this.hovered = [];
    this.stage.reset();
    this.editor.canvas.holder.classList.remove('is-over-link');
    this.editor.redraw();
    if (!pages) return;
    const primary = this.primaryContainerGroup;
    for (const component of pages.flatMap(({ childComponents }) => childComponents.data)) {
      if (this.isOutsidePrimary(component, primary)) this.stage.set(component, { isShown: false });
      this.selectPageItem(component);
    }
    this.toggleAnnotations();
    if (primary) this.editor.showBox(primary.box);
    this.showLinkHighlights();
  }

  /** Floats below the page. */
  bar(): unknown {
    if (!this.played || !this.isPlaying) return nothing;
    const { editor } = this;
    if (editor.fillsWindow)
      return html`<button class="qz-tool preview-more" aria-label="Show the bars" @click=${() => editor.showBars(true)}>${icon('dots')}</button>`;
    const flag = (name: 'showLinks' | 'showAnnotations', then: () => void) => ({
      value: this[name],
      write: (value: boolean) => {
        this[name] = value;
        then();
        this.editor.redraw();
      },
    });
    const isOnPhone = qz_main.PUBLIC && editor.isOnPhone;
    const hasLinks = linksOn(editor).length > 0;
    const hasAnnotations = this.played.some(({ childComponents }) => childComponents.data.some(({ ANNOTATION }) => ANNOTATION));
    // A page that only shows something needs no bar.
    if (!(isOnPhone || hasLinks || hasAnnotations)) return nothing;
    const links = () => html`<div @pointerenter=${() => this.showLinkHighlights(true)} @pointerleave=${() => this.hideLinkHighlights()}>
      ${checkBox(
        'Flash links',
        flag('showLinks', () => this.showLinkHighlights()),
      )}
    </div>`;
    const annotations = () =>
      checkBox(
        'Annotations',
        flag('showAnnotations', () => this.toggleAnnotations()),
      );
    return html`<div class="qz-float preview-bar" role="toolbar" aria-label="Prototype">
      ${hasLinks ? links() : nothing}${hasAnnotations ? annotations() : nothing}
      ${isOnPhone ? toolButton('Fill the screen', 'arrows-maximize', () => editor.showBars(false)) : nothing}
    </div>`;
  }

  click(event: MouseEvent, component: QZ_Component | null): void {
    if (!this.isPlaying) return;
    const source = sourcesAt(this.editor, event).find((each) => playedBy(each, 'qz_event_mouseclick').length > 0);
    const anchor = (event.target as Element).closest('.qzWFCompCls a[href]');
    const address = anchor ? (anchor.getAttribute('href') ?? '') : linkIn(component, event);
    if (source) {
      event.stopPropagation();
      void this.follow(source, 'qz_event_mouseclick');
    } else if (address !== undefined) openAddress(address);
    else if (!component?.playClick) this.showLinkHighlights();
  }

  /** What the user points at or presses. */
  follow(source: ActionSource, event: EventId): Promise<void> {
    if (event !== 'qz_event_mouseout' && playedBy(source, event).length > 0) this.highlightItem(source);
    return this.openLink(source, event);
  }

  /** Plays the actions in their order. Those after a change of page find what lies on the new page, or on a master that stays. */
  async openLink(source: ActionSource, event: EventId): Promise<void> {
    for (const action of playedBy(source, event)) {
      if (!this.isPlaying) return;
      if (action.type === 'pagelink') await this.goTo(action.pageid ?? '');
      else this.play(action);
    }
  }

  /** Paints where the links are: for a moment, or with `noauto` until `hideLinkHighlights`. */
  showLinkHighlights(noauto = false): void {
    this.hideLinkHighlights();
    if (!this.isPlaying || qz_main.exportController?.dialog || !(noauto || this.showLinks)) return;
    this.highlightViewerLinks = linksOn(this.editor).map(({ box }) => this.mark(box, 'is-link'));
    if (!noauto) this.flashTimer = window.setTimeout(() => this.hideLinkHighlights(), flashTime);
  }

  hideLinkHighlights(): void {
    clearTimeout(this.flashTimer);
    for (const mark of this.highlightViewerLinks.splice(0)) mark.remove();
  }

  /** Annotations follow the switch, but for those outside the one group that shows. The connectors that are joined to them follow them. */
  toggleAnnotations(): void {
    const primary = this.primaryContainerGroup;
    const mayShow = (annotation: QZ_Component) => !primary || primary.manager.isCompInGroup(annotation, primary.GROUPID);
    for (const page of this.played ?? []) {
      const annotations = page.childComponents.data.filter(({ ANNOTATION }) => ANNOTATION);
      const shown = new Set(this.showAnnotations ? annotations.filter(mayShow) : []);
      // A connector between two that differ would end at nothing.
      for (const annotation of [...shown, ...annotations.filter((each) => !shown.has(each))]) {
        const isShown = shown.has(annotation) ? undefined : false;
        for (const component of [annotation, ...page.connections.joinedTo(annotation.cid)]) this.stage.set(component, { isShown });
      }
    }
  }

  private play(action: Action): void {
    const { editor, stage } = this;
    const { type } = action;
    if (type === 'weblink') openAddress(String(action.weburl ?? ''));
    if (type === 'complink') this.scrollTo(editor.getComponentByLid(action.compid ?? ''));
    const target = actionTarget(action, editor.loadedPages);
    const replacement = actionTarget(action, editor.loadedPages, 'replace');
    if (!target) return;
    if (type === 'showcomp') stage.showHide(target, 'show', effectsOf(action));
    if (type === 'hidecomp') stage.showHide(target, 'hide', effectsOf(action));
    if (type === 'togglecomp') stage.showHide(target, 'toggle', effectsOf(action));
    if (type === 'replacecomp' && replacement) stage.replace(target, replacement, effectsOf(action));
  }

  private async goTo(eid: string): Promise<void> {
    const page = QZ_PagePool.getPage(eid);
    if (page && !page.folder) await this.editor.viewPage(page);
    else display_ActionIndicator('The linked page no longer exists');
  }

  /** Brings it into view and flashes it, once however often it is asked meanwhile. */
  private scrollTo(component: QZ_Component | null): void {
    if (!component) return;
    const box = shownBox(component);
    this.editor.showBox(box);
    if (this.flashing.has(component)) return;
    this.flashing.add(component);
    const mark = this.mark(box, 'is-target');
    const backgroundColor = [0, 0.8, 0.8, 0.5].map((alpha) => `rgba(68, 68, 68, ${alpha})`);
    mark.animate({ backgroundColor }, 3 * flashTime).onfinish = () => {
      mark.remove();
      this.flashing.delete(component);
    };
  }

  private hover(event?: MouseEvent): void {
    const { editor, hovered: before } = this;
    if (!this.isPlaying) return;
    const under = event ? sourcesAt(editor, event) : [];
    // A component that was hidden or replaced by its own action counts as hovered until the pointer moves off its place.
    const gone = before.filter(({ owner }) => event && !isShown(owner) && isUnder(editor, owner, event));
    const now = [...under, ...gone];
    this.hovered = now;
    const without = (sources: ActionSource[], others: ActionSource[]) =>
      sources.filter((one) => !others.some((other) => isSameSource(one, other)));
    for (const source of without(before, now)) void this.openLink(source, 'qz_event_mouseout');
    for (const source of without(now, before)) void this.follow(source, 'qz_event_mousehover');
    const hasLink = event && linkIn(editor.loadedComponentAt(event), event) !== undefined;
    const isOverLink = hasLink || under.some((source) => playedBy(source, 'qz_event_mouseclick').length > 0);
    editor.canvas.holder.classList.toggle('is-over-link', isOverLink);
  }

  private highlightItem({ owner, item }: ActionSource): void {
    if (item === undefined || isGroup(owner) || !Reflect.get(owner, 'highlightOnEvent')) return;
    this.stage.set(owner, hasItems(owner) ? { item: Number(item) } : { target: item });
  }

  /** Selects the item of a list that leads to the page on show. */
  private selectPageItem(owner: QZ_Component): void {
    if (!hasItems(owner)) return;
    const leadsHere = ({ type, pageid }: Action) => type === 'pagelink' && pageid === this.editor.page?.eid;
    const item = itemsOf(owner).findLastIndex(({ index }) =>
      playedBy({ owner, item: String(index) }, 'qz_event_mouseclick').some(leadsHere),
    );
    if (item >= 0) this.stage.set(owner, { item });
  }

  private isOutsidePrimary(component: QZ_Component, primary: QZ_Group | undefined): boolean {
    return primary !== undefined && component.onPage === this.editor.page && !primary.manager.isCompInGroup(component, primary.GROUPID);
  }

  private mark({ x, y, width, height }: Box, look: string): HTMLElement {
    const mark = Object.assign(document.createElement('i'), { className: `preview-mark ${look}` });
    Object.assign(mark.style, { left: `${x}px`, top: `${y}px`, width: `${width}px`, height: `${height}px` });
    this.editor.canvas.pages.append(mark);
    return mark;
  }
}

declare global {
  interface QZ_Main {
    previewController?: PreviewController;
    /** A presentation runs, and this window presents it. */
    PRESENTER_MODE?: boolean;
    PRESENTER_OWNER?: boolean;
  }
}
