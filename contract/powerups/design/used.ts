import { coversPage } from './boxes.ts';
import { type DesignFill, fillColors, hex6, inkOn } from './colors.ts';
import type { DesignPage } from './document.ts';
import type { DesignElement, ElementOf } from './elements.ts';

// What a page has already, so that new things suit it.

const textsOf = ({ els }: Pick<DesignPage, 'els'>) => els.filter((element): element is ElementOf<'text'> => element.type === 'text');

/** The font of its largest heading, or of its largest other text. */
export function usedFont(page: Pick<DesignPage, 'els' | 'w'>, role: 'heading' | 'body'): string {
  const isHeading = ({ weight = 400, size }: ElementOf<'text'>) => weight >= 600 || size >= page.w * 0.05;
  const texts = textsOf(page).filter((text) => isHeading(text) === (role === 'heading'));
  return texts.sort((one, other) => other.size - one.size)[0]?.font ?? 'Inter';
}

/** The fill of the last shape that has one. */
export function usedFill({ els }: Pick<DesignPage, 'els'>): DesignFill {
  const shape = els.findLast((element): element is ElementOf<'shape'> => element.type === 'shape' && element.fill !== 'none');
  return shape?.fill ?? '#8b5cf6';
}

/** Black or white, whichever is read better on what covers the whole page. */
export const textColorFor = (page: DesignPage): string => inkOn(...fillColors(groundOf(page)));

function groundOf(page: DesignPage): DesignFill {
  const ground = page.els.findLast((element) => covers(page, element) && !element.hidden);
  return ground?.type === 'shape' ? ground.fill : page.bg;
}

/** Whether a shape lies over the whole page, as a ground does. */
export const covers = (page: Pick<DesignPage, 'w' | 'h'>, element: DesignElement): element is ElementOf<'shape'> =>
  element.type === 'shape' && element.fill !== 'none' && !element.rot && coversPage(page, element);

const mostColors = 16;

/** The colours of a page, each once, as "#rrggbb": its ground first, and then as its elements lie. */
export function docColors({ bg, els }: Pick<DesignPage, 'bg' | 'els'>): string[] {
  const used = els.flatMap((element) => {
    if (element.type === 'text') return [element.color, ...fillColors(element.fill)];
    if (element.type === 'shape') return [...fillColors(element.fill), element.stroke];
    return element.type === 'line' || element.type === 'icon' ? element.color : [];
  });
  return [...new Set([...fillColors(bg), ...used].map(hex6).filter(Boolean))].slice(0, mostColors);
}
