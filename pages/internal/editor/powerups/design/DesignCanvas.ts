import type { DesignElement, DesignPage } from '#contract/powerups/design.ts';
import { assignAttribute, morph, morphInto } from '#stage/morph.ts';
import { type DrawingContext, newDrawing } from './drawing/drawing.ts';
import { elSvg } from './drawing/element.ts';
import { iconsReady } from './drawing/icons.ts';
import { joinMarkup } from './drawing/markup.ts';
import { pageInner } from './drawing/page.ts';
import { drawnFontFamily, fontSpecs } from './drawing/text/fonts.ts';
import { fontLoads } from './drawing/text/measure.ts';
import { worldReady } from './drawing/world.ts';
import { Needs } from './Needs.ts';

declare global {
  interface SVGImageElement {
    decode(): Promise<void>;
  }
}

let count = 0;

/** The drawn page of a design, which is brought up to date in place: its pictures are not loaded again. */
export class DesignCanvas {
  readonly svg: SVGSVGElement = document.createElementNS('http://www.w3.org/2000/svg', 'svg');
  /** Others lie in the same window, perhaps copies of the same component. */
  private readonly prefix = `p${++count}`;
  private drawn = '';
  /** What it was made of. */
  private source: readonly unknown[] = [];
  private readonly needs = new Needs();
  /** What shows recordings as they are, while somebody works on them. */
  recording: DrawingContext['recording'];

  constructor() {
    this.svg.classList.add('design-page');
  }

  /** `wait` gets a promise for all that has to arrive before the picture is whole. The page is to be drawn again then. */
  draw(page: DesignPage | undefined, wait: (until: Promise<unknown>) => void, skip?: ReadonlySet<string>): void {
    const { svg, prefix, recording } = this;
    const source = [page, recording, [...(skip ?? [])].join(), fontLoads(), iconsReady(), worldReady()];
    if (this.drawn && source.every((each, index) => each === this.source[index])) return;
    this.source = source;
    const markup = page ? pageInner(page, { prefix, recording, ...(skip && { skip }) }) : '';
    if (markup !== this.drawn) {
      this.drawn = markup;
      if (page) assignAttribute(svg, 'viewBox', `0 0 ${page.w} ${page.h}`);
      else svg.removeAttribute('viewBox');
      morphInto(svg, markup);
    }
    if (page) this.fetch(page, wait);
  }

  /** Only these elements of the drawn page have changed. */
  drawSome(elements: readonly DesignElement[]): void {
    const { svg, prefix, recording } = this;
    const drawing = newDrawing(`${prefix}-`, { recording });
    const fresh = elements.map((element) => elSvg(element, drawing));
    const holder = document.createElementNS('http://www.w3.org/2000/svg', 'g');
    holder.innerHTML = joinMarkup([...drawing.defs, ...fresh]);
    for (const node of [...holder.children]) {
      const old = node.id ? svg.querySelector(`#${CSS.escape(node.id)}`) : this.elementOf(node.getAttribute('data-id') ?? '');
      if (old && !morph(old, node)) old.replaceWith(node);
      else if (!old && node.id) svg.querySelector('defs')?.append(node);
    }
    this.drawn = '';
  }

  elementOf(id: string): SVGElement | null {
    return this.svg.querySelector(`[data-id="${CSS.escape(id)}"]`);
  }

  /** Whether one of its texts may look different now. */
  isWrittenIn(faces: readonly FontFace[]): boolean {
    const [page] = this.source as [DesignPage | undefined];
    const families = page ? fontSpecs(page).map(({ font }) => drawnFontFamily(font)) : [];
    return faces.some(({ family }) => families.some((each) => each.includes(family.replaceAll('"', ''))));
  }

  private fetch(page: DesignPage, wait: (until: Promise<unknown>) => void): void {
    this.needs.fetch(page, wait);
    const pictures = new Map(Array.from(this.svg.querySelectorAll('image'), (picture) => [picture.getAttribute('href'), picture]));
    this.needs.fetchOnce('pictures', [...pictures.keys()].join('\n'), () =>
      wait(Promise.allSettled(Array.from(pictures.values(), (picture) => picture.decode()))),
    );
  }
}
