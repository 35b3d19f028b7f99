/*
 * Theme sections come from the selected elements alone, and those that own a colour or a plate are
 * fitted to the page here. The themed elements take the place of the originals, the colours behind
 * each are read, and letters that contrast too little are toned. The same reading finds what to
 * draw behind small pictures of the selection.
 */
import { type DesignElement, type DesignFill, type DesignPage, inkOn, mixHex } from '#contract/powerups/design.ts';
import { sectionsFor } from './kinds.ts';
import { backdropOf, leastContrast, neededContrast } from './reading.ts';
import type { ThemeSection } from './toolkit.ts';

type Elements = readonly DesignElement[];

/** The themes of elements where they stand: letters that would be lost on what lies behind them are lighter or darker. */
export const sectionsOn = (page: DesignPage, selected: Elements): ThemeSection[] =>
  sectionsFor(selected).map((section) =>
    section.owns.some((key) => key === 'color' || key === 'bg')
      ? { ...section, themes: section.themes.map((theme) => ({ ...theme, els: legible(page, theme.els) })) }
      : section,
  );

function legible(page: DesignPage, themed: Elements): DesignElement[] {
  // Themed elements stand in for their originals, so a text on a shape of the same selection is
  // judged by the shape's new colour.
  const byId = new Map(themed.map((element) => [element.id, element]));
  const els = page.els.map((element) => byId.get(element.id) ?? element);
  return themed.map((element) => {
    if (element.type !== 'text' && element.type !== 'icon' && element.type !== 'chart') return element;
    const grounds = backdropOf({ els, bg: page.bg }, els.indexOf(element));
    if (!grounds) return element;
    const toned = (color: string) => toneOn(grounds, color, neededContrast(element));
    const color = toned(element.color);
    if (element.type !== 'text') return { ...element, color };
    const { accent, hollow, stroke } = element;
    // Hollow letters show only their edge.
    return { ...element, color, ...(accent && { accent: toned(accent) }), ...(hollow && stroke && { stroke: { ...stroke, color } }) };
  });
}

function toneOn(grounds: readonly string[], color: string, need: number): string {
  const [first = '#ffffff'] = grounds;
  // Each step mixes in more of the ink for the first ground. The share of 0 comes first, so a
  // colour that already reads on all grounds is kept.
  const tones = [0, 0.25, 0.5, 0.7, 0.85].map((share) => (share ? mixHex(color, inkOn(first), share) : color));
  return tones.find((tone) => leastContrast(tone, grounds) >= need) ?? inkOn(first);
}

/** What lies behind the selection, for its small pictures; nothing where that is the board. */
export function groundBehind({ els, bg }: DesignPage, selected: Elements): DesignFill | undefined {
  const at = els.findIndex(({ id }) => id === selected[0]?.id);
  const first = els[at];
  const own = bg === 'none' ? undefined : bg;
  if (!first) return own;
  const [behind] = backdropOf({ els: [...els.slice(0, at), { ...first, bg: undefined } as DesignElement], bg }, at) ?? [];
  // The first element alone on the page gives the board's colour. If both readings agree, the
  // whole fill is returned, so a gradient is not cut down to one colour.
  const [bare] = backdropOf({ els: [first.type === 'text' ? { ...first, bg: undefined } : first], bg }, 0) ?? [];
  return behind === bare ? own : (behind ?? own);
}
