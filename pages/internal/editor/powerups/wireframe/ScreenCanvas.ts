import { seenThroughService } from '#common/media/outside-picture.ts';
import { addressNow } from '#common/media/picture-address.ts';
import type { WireframeSize } from '#contract/powerups/wireframe.ts';
import { assignAttribute, morph } from '#stage/morph.ts';
import type { Rect } from './document/blocks.ts';
import { screenGround, type WireframeScreen } from './document/screen.ts';
import { chrome } from './drawing/chrome.ts';
import { isFontName } from './drawing/looks/style.ts';
import { look, themeFor } from './drawing/looks/themes.ts';
import { Definitions } from './drawing/pen/definitions.ts';
import { writeNotes } from './drawing/pen/svg.ts';
import { type ScreenOptions, writeWidgets } from './drawing/screen.ts';
import { loadFont } from './drawing/words/fonts.ts';
import { onMetrics } from './drawing/words/measure.ts';

const svgNode = <Name extends keyof SVGElementTagNameMap>(name: Name) => document.createElementNS('http://www.w3.org/2000/svg', name);
let count = 0;
/** Letters may reach a little beyond the box of their words. */
const slack = 2;

interface Drawn {
  readonly markup: string;
  readonly element: SVGElement;
}

/** The drawn screen of a wireframe. What has changed is brought up to date in place: its pictures are not loaded again. */
export class ScreenCanvas {
  readonly svg: SVGSVGElement = svgNode('svg');
  /** Others lie in the same window, perhaps copies of the same component. */
  private readonly id = `s${++count}`;
  private readonly parts = { defs: svgNode('g'), under: svgNode('g'), screen: svgNode('g'), over: svgNode('g') };
  private readonly markup = new Map<SVGElement, string>();
  private widgets = new Map<string, Drawn>();

  /** The size of the whole frame, as it was drawn last. */
  size: WireframeSize = { w: 1, h: 1 };
  private families: readonly string[] = [];
  private addresses = '';
  /** Addresses where no picture came from: the sign of a picture stands in its place. */
  private readonly missing = new Set<string>();
  private unseen: readonly SVGTextElement[] = [];

  /** `wait` gets a promise for all that has to arrive before the picture is whole. */
  constructor(
    private readonly wait: (until: Promise<unknown>) => void,
    private readonly redraw: () => void,
  ) {
    this.svg.classList.add('wireframe-screen');
    this.svg.append(...Object.values(this.parts));
    const miss = ({ target }: Event) => {
      this.missing.add((target as Element).getAttribute('xlink:href') ?? '');
      redraw();
    };
    this.svg.addEventListener('error', miss, { capture: true });
  }

  /** Pictures that did not come are asked for again. */
  retryMissing(): void {
    if (this.missing.size === 0) return;
    this.missing.clear();
    this.redraw();
  }

  /** Words in a font that was late take other room. */
  followFonts(signal: AbortSignal): void {
    onMetrics((family) => this.families.includes(family) && this.redraw(), signal);
  }

  draw(screen: WireframeScreen, options: Pick<ScreenOptions, 'moving' | 'blocks' | 'edit'> = {}): void {
    const { svg, parts, id } = this;
    const { device, size, nodes } = screen;
    const { x, y, w, h } = screenGround(screen);
    const plain = look(screen.look);
    this.size = size;
    assignAttribute(svg, 'viewBox', `${x} ${y} ${w} ${h}`);
    const defs = new Definitions(id);
    const frame = { theme: plain, seed: 'device', defs };
    const { under, over, clip } = chrome(device, size.w, size.h, plain);
    const place = `transform="translate(${x} ${y})"`;
    this.write(parts.under, `<g ${place}>${writeNotes(under, frame)}</g>`);
    this.write(parts.over, `<g ${place}>${writeNotes(over, frame)}</g>`);
    assignAttribute(parts.screen, 'clip-path', defs.clip(`<path ${place} d="${clip.d}"/>`, 'wfScreenClip'));
    const theme = themeFor(screen.look, options);
    assignAttribute(svg, 'font-family', theme.font);
    this.drawWidgets(writeWidgets(nodes, theme, defs, { ...options, addressOf: (stored) => this.pictureNow(stored) }));
    this.write(parts.defs, String(defs));
    this.fetch([plain.metricFont, ...nodes.map(({ style }) => style?.font)]);
  }

  elementOf(id: string): SVGElement | null {
    return this.widgets.get(id)?.element ?? null;
  }

  /** Only these words of a widget are not seen, by their box in it. */
  hideWords(words: { readonly id: string; readonly box: Rect } | undefined): void {
    for (const text of this.unseen) text.style.removeProperty('visibility');
    this.unseen = [];
    const element = words && this.elementOf(words.id);
    if (!words || !element) return;
    const holder = element.matches('.wf-node') ? element : element.querySelector<SVGGraphicsElement>('.wf-node');
    const { x, y, w, h } = words.box;
    const isIn = (text: SVGTextElement) => {
      const box = text.getBBox();
      const [across, down] = [box.x + box.width / 2, box.y + box.height / 2];
      return across >= x - slack && across <= x + w + slack && down >= y - slack && down <= y + h + slack;
    };
    this.unseen = [...(holder?.querySelectorAll('text') ?? [])].filter(isIn);
    for (const text of this.unseen) text.style.visibility = 'hidden';
  }

  private fetch(fonts: readonly unknown[]): void {
    const families = [...new Set(fonts.filter((font) => typeof font === 'string' && isFontName(font)))] as string[];
    for (const family of families) if (!this.families.includes(family)) this.wait(loadFont(family));
    this.families = families;
    const pictures = [...this.svg.querySelectorAll('image')];
    const addresses = pictures.map((picture) => picture.getAttribute('href') ?? picture.getAttribute('xlink:href')).join('\n');
    if (addresses === this.addresses) return;
    this.addresses = addresses;
    if (pictures.length > 0) this.wait(Promise.allSettled(pictures.map((picture) => picture.decode())));
  }

  /** One that cannot be found any more is asked for where it was. */
  private pictureNow(stored: string): string {
    const address = seenThroughService(addressNow(stored) || stored);
    return this.missing.has(address) ? '' : address;
  }

  private write(part: SVGElement, markup: string): void {
    if (this.markup.get(part) === markup) return;
    this.markup.set(part, markup);
    part.innerHTML = markup;
  }

  private drawWidgets(written: ReadonlyMap<string, string>): void {
    const { widgets, parts } = this;
    const changed = [...written].filter(([id, markup]) => widgets.get(id)?.markup !== markup);
    const holder = svgNode('g');
    holder.innerHTML = changed.map(([, markup]) => markup).join('');
    const fresh = [...holder.children] as SVGElement[];
    for (const [index, [id, markup]] of changed.entries()) {
      const [old, next] = [widgets.get(id)?.element, fresh[index] as SVGElement];
      widgets.set(id, { markup, element: old && morph(old, next) ? old : next });
      if (old && widgets.get(id)?.element === next) old.replaceWith(next);
    }
    for (const [id, { element }] of widgets) {
      if (written.has(id)) continue;
      element.remove();
      widgets.delete(id);
    }
    let at = parts.screen.firstChild;
    for (const id of written.keys()) {
      const { element } = widgets.get(id) as Drawn;
      if (element === at) at = at.nextSibling;
      else parts.screen.insertBefore(element, at);
    }
  }
}
