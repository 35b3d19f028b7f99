/*
 * Rebuilds a page for another size by finding the part each element plays, letting layOutPoster
 * place those parts, and carrying the new boxes back by id. The work starts on a resized clone, so
 * the page passed in stays as it was, and an element without a new place keeps its scaled one. A
 * page without changeable texts, or with more than eight, gets the scaling alone.
 */
import { type DesignElement, type DesignPage, type ElementOf, fillColor, resizePage } from '#contract/powerups/design.ts';
import { isChangeableText } from './page-texts.ts';
import { layOutPoster } from './poster.ts';

/** Many texts are a table or a list, whose order on the page says something. */
const mostTexts = 8;

/** The same words, picture and colours in another format: where all of it stands follows from that. What else is there only grows or shrinks. */
export function layOutAnew(page: DesignPage, size: { readonly w: number; readonly h: number }): DesignPage {
  const resized = structuredClone(page);
  resizePage(resized, size.w, size.h);
  const texts = page.els.filter(isChangeableText).toSorted((one, other) => one.y - other.y);
  if (texts.length === 0 || texts.length > mostTexts) return resized;
  const heading = texts.reduce((largest, text) => (text.size > largest.size ? text : largest));
  const button = texts.findLast((text) => text.bg && text !== heading);
  const lines = texts.filter((text) => text !== heading && text !== button);
  // On a page of 1080 by 1080 a picture has to cover more than 174960 square units to count; a
  // smaller one is only scaled.
  const photo = page.els.filter(isPhoto).find(({ w, h }) => w * h > 0.15 * page.w * page.h);
  const colour = (fill: DesignPage['bg']) => fillColor(fill) ?? '#ffffff';
  const colours = { background: colour(page.bg), accent: colour(button?.bg?.color ?? page.bg) };
  const words = { heading: heading.text, lines: lines.map(({ text }) => text), list: [], button: button?.text ?? '' };
  const { els } = layOutPoster({ ...words, photo: photo ? 'photo' : '', ...colours }, size) as {
    els: Partial<ElementOf<'text'>>[];
  };
  // Places are matched by index: layOutPoster gives the picture first, then heading, lines and
  // button, and no logo as it gets no brand. If either order changed alone, texts would land in
  // each other's boxes.
  const placed = new Map([photo, heading, ...lines, button].flatMap((each) => each ?? []).map((each, index) => [each.id, els[index]]));
  const laidOut = (element: DesignElement): DesignElement => {
    const place = placed.get(element.id);
    if (!place) return element;
    const { x = 0, y = 0, w = element.w, h = element.h, size: letters, align, bg } = place;
    const box = { x, y, w, h, rot: 0 };
    if (element.type !== 'text') return { ...element, ...box };
    // Only pad and radius come from the new layout; the plate keeps its own fill. A line whose new
    // place has no plate keeps its scaled one.
    const plate = element.bg && bg && { bg: { ...element.bg, pad: bg.pad, radius: bg.radius } };
    return { ...element, ...box, size: letters ?? element.size, align, ...plate } as DesignElement;
  };
  return { ...resized, els: resized.els.map(laidOut) };
}

const isPhoto = (element: DesignElement): element is ElementOf<'image'> => element.type === 'image' && !element.hidden && !element.lock;
