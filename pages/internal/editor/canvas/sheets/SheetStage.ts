import { clamp } from '#contract/clamp.ts';
import './stage.css';
import { html, nothing, render } from 'lit';
import { type FontChoice, fontFamilyOf, loadFonts } from '#common/fonts/local-fonts.ts';
import { areOverlapping, type Box } from '#common/utils/geometry.ts';
import { isReadable, type PageArea, type Sheet, type SheetLayout, type SheetNote } from '#contract/main/sheets.ts';
import type { WindowBounds } from '#contract/main/windows.ts';
import { whenGlyphsShow } from '../../components/base/glyph.ts';
import { whenHandDrawn } from '../../components/base/hand-drawn.ts';
import { boxAround, outerBox } from '../../model/box-around.ts';
import { longestSide } from '../../model/page-size.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import { QZ_Page } from '../../model/QZ_Page.ts';
import { renderWaiting } from '../../model/render-queue.ts';
import { loadPage } from '../../model/saved/load-page.ts';
import type { EditorController } from '../EditorController.ts';
import { darkenPaper, lightenAllInk } from '../view/ink.ts';
import { boxWithin, hotspotsOf } from './hotspots.ts';
import { grownArea } from './sheets.ts';
import { beginningInPicture, isOverlong, shorten } from './shorten.ts';

/** The room around the components for shadows and the heads of arrows, in page units. */
const room = 12;
const markerSize = 22;

/** How long it waits for what loads, in milliseconds: whoever exports a model or a map wants to see it there, also on a slow computer. */
const patience = 60_000;
/** What comes after the rest has time, too. */
const leastPatience = 10_000;

/** How long it draws before the window has a turn, in milliseconds. */
const atOnce = 40;

/** Draws a sheet apart from the canvas: copies of its pages, with all their components however far off they lie. */
export class SheetStage {
  readonly element = block('sheet');
  private readonly paper = block('sheet-paper');
  /** What follows on pages, as far as it is laid out now. */
  manyPages = block('sheet-pages');
  private readonly layers = block('editor-pages');
  private readonly pages: QZ_Page[];
  private readonly waiting = new AbortController();
  private turned = 0;

  constructor(
    private readonly editor: EditorController,
    private readonly sheet: Sheet,
  ) {
    this.pages = sheet.layers.map(() => new QZ_Page());
    this.element.dataset.theme = 'light';
    this.element.classList.toggle('is-board', sheet.isBoard === true);
    this.element.classList.toggle('has-dark-board', sheet.isDarkBoard === true);
    this.paper.style.background = sheet.background ?? '';
    this.element.appendChild(this.paper).append(this.layers);
  }

  /** Ends when all of it can be seen. In a window that somebody uses, that has its turn in between. */
  async show(parent: HTMLElement, nextTurn = async () => {}): Promise<SheetLayout> {
    const { sheet, pages, layers } = this;
    await Promise.all(pages.map((page, index) => loadPage(page, sheet.layers[index] as string)));
    for (const component of this.components) {
      const place = sheet.places?.[component.cid];
      if (place !== undefined) component.goToPlace?.(place);
    }
    const only = sheet.only && new Set(sheet.only);
    if (only) for (const component of this.components) component.viewed = { isShown: only.has(component.cid) };
    if (sheet.isUpright) for (const component of this.components) component.e2xml.setProperty('eangle', 0);
    // Some kinds measure their text while they draw it.
    await loadFonts([...new Set(this.components.map((component) => fontFamilyOf(component as FontChoice)))]);
    if (sheet.drawing) this.paper.append(document.importNode(readDrawing(sheet.drawing), true));
    parent.append(this.element);
    for (const page of pages) {
      page.beginLayer();
      while (!page.drawFor(atOnce)) await nextTurn();
    }
    await nextTurn();
    layers.append(...pages.map(({ element }) => element));
    await nextTurn();
    const isWhole = await this.whenDrawn(nextTurn);
    await nextTurn();
    if (sheet.isOnPages) return { width: 1, height: 1, ...this.turnPages(), hotspots: [], isWhole };
    if (sheet.isDarkBoard) lightenAllInk(this.components);
    for (const component of this.components) if (this.isLeftOut(component)) component.element.style.opacity = '0';

    const { area, beginning } = this.layout;
    Object.assign(this.paper.style, { width: `${area.width}px`, height: `${area.height}px` });
    Object.assign(layers.style, { left: `${-area.x}px`, top: `${-area.y}px` });
    const begun = beginning ? this.components.filter((each) => each.isShown && isOverlong(each)) : [];
    for (const component of begun) shorten(component, beginning);
    if (sheet.notes?.length) await this.showNotes(sheet.notes, area);
    const { width, height } = this.element.getBoundingClientRect();
    const cut = this.components.flatMap((each) => (each.isCut && each.isShown && !this.isLeftOut(each) ? each.cid : []));
    const size = { width: Math.ceil(width), height: Math.ceil(height) };
    return { ...size, hotspots: pages.flatMap((page) => hotspotsOf(page, area)), isWhole, cut, isBegun: begun.length > 0 };
  }

  /** Lays out what comes next of a component that takes many pages, and answers the size of one; nothing once all has been there. */
  turnPages(): Pick<SheetLayout, 'width' | 'height'> | undefined {
    this.element.classList.add('is-on-pages');
    // Only copies show from now on. In a page, each row that comes and goes would have the browser look at all others.
    this.paper.remove();
    this.manyPages.remove();
    this.manyPages = block('sheet-pages');
    this.element.append(this.manyPages);
    const [component] = this.components;
    const size = component?.layOnPaper?.(this.manyPages, this.turned++);
    if (component && this.sheet.isDarkBoard) darkenPaper(component, this.manyPages.children);
    this.manyPages.style.width = size ? `${size.width}px` : '';
    return size;
  }

  /**
   * What looks otherwise on paper, which knows no panes (`ink.css`). The browser prints what has a filter as a picture: of something that
   * is too long to be read there, it takes a minute for that.
   */
  private get unprintable(): HTMLElement[] {
    const long = new Set(this.components.flatMap((each) => (each.isCut ? each.element : [])));
    return [...this.element.querySelectorAll<HTMLElement>('.qzWFCompCls')].filter((each) => {
      const { filter } = getComputedStyle(each);
      return getComputedStyle(each, '::after').backdropFilter.startsWith('invert') || (long.has(each) && filter.startsWith('invert'));
    });
  }

  /** The places of what is to be photographed before the sheet is printed, with its shadows. */
  get partsToPhotograph(): WindowBounds[] {
    return this.unprintable.map((element) => {
      const { left, top, width, height } = element.getBoundingClientRect();
      return { left: left - room, top: top - room, width: width + 2 * room, height: height + 2 * room };
    });
  }

  /** Takes the photographs of those parts, which show in their place. */
  async layPhotographs(addresses: readonly string[]): Promise<void> {
    const parts = this.partsToPhotograph;
    for (const [index, element] of this.unprintable.entries()) {
      const { left = 0, top = 0, width, height } = parts[index] ?? {};
      const corner = element.parentElement?.getBoundingClientRect() ?? { left: 0, top: 0 };
      const photograph = Object.assign(new Image(), { src: addresses[index] ?? '' });
      await photograph.decode();
      const place = { left: `${left - corner.left}px`, top: `${top - corner.top}px`, width: `${width}px`, height: `${height}px` };
      Object.assign(photograph.style, { position: 'absolute', zIndex: element.style.zIndex, ...place });
      element.after(photograph);
      element.style.visibility = 'hidden';
    }
  }

  /** Makes a sheet that is longer than a page of the browser as small as that. */
  shrink(scale: number): void {
    const { width, height } = this.element.getBoundingClientRect();
    // Without a size of its own the whole would go on to further pages before it is scaled.
    const size = { width: `${width * scale}px`, height: `${height * scale}px`, contain: 'size' };
    Object.assign(this.element.style, size, { transform: `scale(${scale})`, transformOrigin: '0 0' });
  }

  /** Long texts and tables that begin here, of which nothing is covered, and no picture keeps its colours: they can be written as such. */
  get writable(): HTMLElement[] {
    const begun = this.components.filter((each) => this.sheet.isFollowed && each.isShown && isOverlong(each));
    return begun.flatMap((component) => {
      const { element } = component;
      const shown = { ...outerBox(component), height: longestSide };
      const isCovered = this.components.some(
        (each) => isAbove(each.element, element) && each.isShown && areOverlapping(outerBox(each), shown),
      );
      const isPlain = getComputedStyle(element).filter === 'none' || 'filter' in CanvasRenderingContext2D.prototype;
      return isCovered || !isPlain || getComputedStyle(element, '::after').backdropFilter?.startsWith('invert') ? [] : element;
    });
  }

  /** What has not loaded by now will not: it is missing. */
  endWaiting(): void {
    this.waiting.abort();
  }

  remove(): void {
    this.element.remove();
    for (const page of this.pages) page.remove();
  }

  private get components(): QZ_Component[] {
    return this.pages.flatMap(({ childComponents }) => childComponents.data);
  }

  /** An area that only takes clicks is no part of the design, and neither is what people say about it. */
  private isLeftOut({ SHOW_SELECTOR_ONPREVIEW, ANNOTATION, NAME }: QZ_Component): boolean {
    return Boolean(
      SHOW_SELECTOR_ONPREVIEW ||
        /^QZ_(Audio|Video)?CommentComp$/.test(NAME) ||
        (this.sheet.hidesCallouts && (ANNOTATION || NAME === 'QZ_Callout')),
    );
  }

  /** False when something has not loaded in time. */
  private async whenDrawn(nextTurn: () => Promise<void>): Promise<boolean> {
    const start = performance.now();
    await Promise.all([whenGlyphsShow(), whenHandDrawn()]);
    renderWaiting();
    const isLoaded = await this.editor.whenLoaded(patience, this.pages, this.waiting.signal);
    renderWaiting();
    const frames = Array.from(this.element.querySelectorAll('iframe'), ({ contentDocument }) => contentDocument ?? []).flat();
    const images = [this.element, ...frames].flatMap((root) => [...root.querySelectorAll('img')]);
    for (const image of images) image.loading = 'eager';
    // An SVG's own images have no `decode()`, so each is loaded a second time.
    for (const { href } of this.paper.querySelectorAll('image')) images.push(Object.assign(new Image(), { src: href.baseVal }));
    // The browser begins to load a font for another script when it lays out text in it.
    this.element.getBoundingClientRect();
    await nextTurn();
    // A picture that cannot be loaded is missing on the page too.
    const loaded = Promise.allSettled([...images.map((image) => image.decode()), ...[document, ...frames].map(({ fonts }) => fonts.ready)]);
    const timeLeft = Math.max(leastPatience, patience - (performance.now() - start));
    const isLate = new Promise<false>((resolve) => setTimeout(resolve, timeLeft, false));
    const isWhole = await Promise.race([loaded.then(() => isLoaded), isLate]);
    renderWaiting();
    return isWhole;
  }

  /** What it shows, and how much of what is overlong where that only begins: so it does on a picture that nobody could read with all of it. */
  private get layout(): { readonly area: PageArea; readonly beginning?: number } {
    const { area, growth, isFollowed } = this.sheet;
    const areaFor = (beginning?: number) =>
      wholeUnits(area ? grownArea(area, this.components, growth, beginning) : this.contentArea(beginning));
    if (isFollowed) return { area: areaFor(longestSide), beginning: longestSide };
    const [whole, begun] = [areaFor(), areaFor(beginningInPicture)];
    return isReadable(whole) || !isReadable(begun) ? { area: whole } : { area: begun, beginning: beginningInPicture };
  }

  /** Captions and labels may stand outside the box of their component. */
  private contentArea(beginning = Number.POSITIVE_INFINITY): PageArea {
    const shown = this.components.filter(({ isShown }) => isShown);
    const boxOf = (each: QZ_Component) => {
      const box = seenBox(each);
      return isOverlong(each) ? { ...box, height: Math.min(box.height, beginning) } : box;
    };
    const words = [...this.layers.querySelectorAll('[data-words]')].filter((element) => element.checkVisibility());
    if (shown.length === 0) return { x: 0, y: 0, width: 2 * room, height: 2 * room };
    const { x, y, width, height } = boxAround([...shown.map(boxOf), ...words.map((element) => boxWithin(this.layers, element))]);
    return { x: x - room, y: y - room, width: width + 2 * room, height: height + 2 * room };
  }

  private async showNotes(notes: readonly SheetNote[], area: PageArea): Promise<void> {
    const within = (place: number, length: number) => clamp(place, 0, length - markerSize);
    const marker = ({ x, y }: SheetNote, index: number) =>
      html`<span class="sheet-number" style="left: ${within(x - area.x, area.width)}px; top: ${within(y - area.y, area.height)}px">${index + 1}</span>`;
    const entry = ({ messages }: SheetNote, index: number) =>
      html`<li><span class="sheet-number">${index + 1}</span>${messages.map(({ author, text }) => html`<p>${author ? html`<b>${author}</b>` : nothing}${text}</p>`)}</li>`;
    render(notes.map(marker), this.paper);
    render(html`<ul class="sheet-notes">${notes.map(entry)}</ul>`, this.element);
    this.element.getBoundingClientRect();
    await document.fonts.ready;
  }
}

const isAbove = (one: HTMLElement, other: HTMLElement): boolean =>
  one !== other &&
  (Number(one.style.zIndex) - Number(other.style.zIndex) || other.compareDocumentPosition(one) & Node.DOCUMENT_POSITION_FOLLOWING) > 0;

const readDrawing = (text: string) => new DOMParser().parseFromString(text, 'image/svg+xml').documentElement;

/** The strip with the name of a frame is empty here. */
function seenBox(component: QZ_Component & { readonly TITLEBAR?: number }): Box {
  const { TITLEBAR: strip = 0, angle } = component;
  const box = outerBox(component);
  return angle ? box : { ...box, y: box.y + strip, height: box.height - strip };
}

const block = (className: string) => Object.assign(document.createElement('div'), { className });

/** Lines stay sharp. */
function wholeUnits({ x, y, width, height }: PageArea): PageArea {
  const [left, top] = [Math.floor(x), Math.floor(y)];
  return { x: left, y: top, width: Math.max(1, Math.ceil(x + width) - left), height: Math.max(1, Math.ceil(y + height) - top) };
}
