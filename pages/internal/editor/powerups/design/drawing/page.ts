import { type DesignElement, type DesignPage, routeConnectors } from '#contract/powerups/design.ts';
import { type DrawingContext, drawnPictureAddress, newDrawing } from './drawing.ts';
import { elSvg } from './element.ts';
import { joinMarkup, type Markup, none, tag, wordsMarkup } from './markup.ts';
import { painted } from './paint.ts';
import { fontHref, hasFont } from './text/fonts.ts';
import { fitTextHeights } from './text/layout.ts';

export interface PageDrawingOptions
  extends Partial<Pick<DrawingContext, 'prefix' | 'previews' | 'placeholders' | 'recording' | 'tileScale'>> {
  /** The ids of elements that are not drawn. */
  readonly skip?: ReadonlySet<string>;
  /** Draws each element in place of the renderer, which it gets for that. */
  readonly wrap?: (element: DesignElement, draw: (element: DesignElement) => Markup, drawing: DrawingContext) => Markup;
}

export interface PageRenderOptions extends PageDrawingOptions {
  /** Pixels for a unit of the page. */
  readonly scale?: number;
  readonly title?: string;
  /** Style rules with the faces themselves, for a picture that can load none. */
  readonly fontCss?: string;
  /** False leaves out the style sheets of the fonts. */
  readonly fontLinks?: boolean;
}

/** A whole SVG document. */
export function render(page: DesignPage, options: PageRenderOptions = {}): Markup {
  const { scale = 1, title } = options;
  const { w, h } = page;
  return tag(
    'svg',
    {
      xmlns: 'http://www.w3.org/2000/svg',
      'xmlns:xlink': 'http://www.w3.org/1999/xlink',
      width: Math.round(w * scale),
      height: Math.round(h * scale),
      viewBox: `0 0 ${w} ${h}`,
    },
    title ? tag('title', {}, wordsMarkup(title)) : none,
    ...fontStyles(page, options),
    pageInner(page, options),
  );
}

function fontStyles({ els }: DesignPage, { fontCss, fontLinks }: PageRenderOptions): Markup[] {
  if (fontCss) return [tag('style', {}, wordsMarkup(fontCss))];
  if (fontLinks === false) return [];
  const families = new Set(els.filter(hasFont).map(({ font }) => font));
  return Array.from(families, (family) => tag('style', {}, wordsMarkup(`@import url("${fontHref(family)}");`)));
}

/** What stands inside the root: the definitions, and a group with the ground and the elements. The page stays as it is. */
export function pageInner(page: DesignPage, { prefix = 'd', skip, wrap, ...options }: PageDrawingOptions = {}): Markup {
  const { w, h, bg, bgImg, els } = arrangedPage(page);
  const drawing = newDrawing(`${prefix}-`, options);
  const size = { x: 0, y: 0, width: w, height: h };
  const draw = (element: DesignElement) => elSvg(element, drawing);
  const body = [
    painted((look) => tag('rect', { ...size, ...look }), { fill: bg, id: `${drawing.prefix}bg`, box: { x: 0, y: 0, w, h } }, drawing.defs),
    bgImg
      ? tag('image', {
          ...size,
          href: drawnPictureAddress(drawing, bgImg.src),
          preserveAspectRatio: 'xMidYMid slice',
          opacity: bgImg.op < 1 && bgImg.op,
        })
      : none,
    ...els.filter(({ id, hidden }) => !hidden && !skip?.has(id)).map((element) => (wrap ? wrap(element, draw, drawing) : draw(element))),
  ];
  drawing.defs.push(tag('clipPath', { id: `${drawing.prefix}page` }, tag('rect', size)));
  return joinMarkup([tag('defs', {}, ...drawing.defs), tag('g', { 'clip-path': `url(#${drawing.prefix}page)` }, ...body)]);
}

/** The page with what follows from its content: how high its texts are in this window's fonts, and where its connectors run. */
export function arrangedPage(page: DesignPage): DesignPage {
  const els = page.els.map((element) => (element.type === 'text' || element.type === 'line' ? { ...element } : element));
  fitTextHeights({ els });
  routeConnectors({ els });
  return { ...page, els };
}
