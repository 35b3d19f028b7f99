import { type DesignElement, type DesignPage, FONT_NAME } from '../../../../../../contract/powerups/design.ts';
import { assignAttribute, morph, morphInto } from '../../../../stage/morph.ts';
import { newDrawing } from './drawing/drawing.ts';
import { elSvg } from './drawing/element.ts';
import { iconsReady, loadIcons } from './drawing/icons.ts';
import { join } from './drawing/markup.ts';
import { pageInner } from './drawing/page.ts';
import { familyOf, fontSpecs, whenFonts } from './drawing/text/fonts.ts';
import { fontLoads } from './drawing/text/measure.ts';
import { loadWorld, worldReady } from './drawing/world.ts';

declare global {
  interface SVGImageElement {
    decode(): Promise<void>;
  }
}

/** In milliseconds: a text appears in another font rather than late. */
const fontTime = 5000;
let count = 0;

/** The drawn page of a design, which is brought up to date in place: its pictures are not loaded again. */
export class DesignCanvas {
  readonly svg: SVGSVGElement = document.createElementNS('http://www.w3.org/2000/svg', 'svg');
  /** Others lie in the same window, perhaps copies of the same component. */
  private readonly prefix = `p${++count}`;
  private drawn = '';
  /** What it was made of. */
  private source: readonly unknown[] = [];
  private families = '';
  /** What the page needs besides its markup, by kind. */
  private readonly needs = new Map<string, string>();

  constructor() {
    this.svg.classList.add('design-page');
  }

  /** `wait` gets a promise for all that has to arrive before the picture is whole. The page is to be drawn again then. */
  draw(page: DesignPage | undefined, wait: (until: Promise<unknown>) => void, skip?: ReadonlySet<string>): void {
    const { svg, prefix } = this;
    const source = [page, [...(skip ?? [])].join(), fontLoads(), iconsReady(), worldReady()];
    if (this.drawn && source.every((each, index) => each === this.source[index])) return;
    this.source = source;
    const markup = page ? pageInner(page, { prefix, ...(skip && { skip }) }) : '';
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
    const { svg, prefix } = this;
    const drawing = newDrawing(`${prefix}-`);
    const fresh = elements.map((element) => elSvg(element, drawing));
    const holder = document.createElementNS('http://www.w3.org/2000/svg', 'g');
    holder.innerHTML = join([...drawing.defs, ...fresh]);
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
    return faces.some(({ family }) => this.families.includes(family.replaceAll('"', '')));
  }

  private fetch(page: DesignPage, wait: (until: Promise<unknown>) => void): void {
    const need = (kind: string, key: string, load: () => Promise<unknown>) => {
      if (this.needs.get(kind) === key) return;
      this.needs.set(kind, key);
      if (key) wait(load());
    };
    const specs = fontSpecs(page).filter(({ font }) => FONT_NAME.test(font));
    this.families = [...new Set(specs.map(({ font }) => familyOf(font)))].join();
    need('fonts', JSON.stringify(specs), () => whenFonts(specs, fontTime));
    const has = (type: string) => (page.els.some((element) => element.type === type && !element.hidden) ? type : '');
    need('icons', iconsReady() ? '' : has('icon'), () => new Promise<void>(loadIcons));
    need('world', worldReady() ? '' : has('map'), () => new Promise<void>(loadWorld));
    const pictures = new Map(Array.from(this.svg.querySelectorAll('image'), (picture) => [picture.getAttribute('href'), picture]));
    need('pictures', [...pictures.keys()].join('\n'), () =>
      Promise.allSettled(Array.from(pictures.values(), (picture) => picture.decode())),
    );
  }
}
