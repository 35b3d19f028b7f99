import { graphemes } from '#common/utils/graphemes.ts';
import type { DesignElement, DesignFill, DesignPage } from '#contract/powerups/design.ts';
import { render } from '../drawing/page.ts';
import { textHeight, textWidth } from '../drawing/text/layout.ts';
import { type DesignTheme, isText } from './toolkit.ts';

const elsewhere: readonly string[] = ['x', 'y', 'h', 'id', 'g', 'name', 'lock', 'hidden'];

/** Says how elements look, and how wide they are: the same as long as they are only moved, named, grouped, locked or hidden. */
export const signature = (els: readonly DesignElement[]): string =>
  JSON.stringify(
    els.map((element) =>
      Object.fromEntries(
        Object.entries(element)
          .filter(([key]) => !elsewhere.includes(key))
          .sort(([one], [other]) => (one < other ? -1 : 1)),
      ),
    ),
  );

/** A small picture of what the selection would look like, as an SVG of this size. `prefix` keeps it apart from others on the page. */
export function tile({ els }: Pick<DesignTheme, 'els'>, bg: DesignFill | undefined, w: number, h: number, prefix: string): string {
  const shown = els.map((element) => (isText(element) && els.length === 1 ? sampleOf(element) : { ...element }));
  const edges = shown.map((element) => {
    const reach = reachOf(element);
    return [element.x - reach, element.y - reach, element.x + element.w + reach, element.y + element.h + reach] as const;
  });
  const least = (at: 0 | 1) => Math.min(...edges.map((edge) => edge[at]));
  const most = (at: 2 | 3) => Math.max(...edges.map((edge) => edge[at]));
  const [left, top, width, height] = [least(0), least(1), most(2) - least(0), most(3) - least(1)];
  const k = Math.min((0.84 * w) / width, (0.74 * h) / height);
  const page: DesignPage = { id: 'tile', w: w / k, h: h / k, bg: bg ?? '#ffffff', els: shown };
  for (const element of shown) {
    element.x += (page.w - width) / 2 - left;
    element.y += (page.h - height) / 2 - top;
  }
  return String(render(page, { scale: k, tileScale: k, fontLinks: false, prefix }));
}

/** A sample of a text: its first word. */
function sampleOf(text: Extract<DesignElement, { type: 'text' }>): DesignElement {
  const [first = '', second = ''] = text.text.split(/\s+/).filter(Boolean);
  const words = first.length < 4 && second ? `${first} ${second}` : first;
  const sample = { ...text, text: graphemes(words).slice(0, 14).join('') || 'Aa' };
  const w = textWidth(sample) + 2;
  return { ...sample, w, h: textHeight({ ...sample, w }) };
}

/** How far its effects stand out of its box. */
function reachOf(element: DesignElement): number {
  const { shadow } = element;
  const below = shadow ? shadow.blur * 0.4 + Math.max(Math.abs(shadow.x), Math.abs(shadow.y)) : 0;
  return isText(element) ? below + (element.bg?.pad ?? 0) + 3 * Math.abs(element.echo?.x ?? 0) : below;
}
