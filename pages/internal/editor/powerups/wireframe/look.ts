import { defaultFont } from '#common/fonts/local-fonts.ts';
import { THEMES, type ThemeId } from './drawing/looks/themes.ts';

export const THEME_LABELS = Object.fromEntries(Object.entries(THEMES).map(([id, { label }]) => [id, label])) as Readonly<
  Record<ThemeId, string>
>;

/** The look that something brings along, under the names of the component's properties; what is left out stays. */
export interface LookRiders {
  readonly wireTheme?: unknown;
  readonly wireMode?: unknown;
  readonly wireAccent?: unknown;
  /** A family; empty for the theme's own. */
  readonly wireFont?: unknown;
}

interface Looking {
  readonly wireTheme: string;
  readonly wireMode: string;
  readonly wireAccent: string;
  getWireFont(): string;
}

/** The properties that these change. What the component does not know stays as it is. */
export function lookChanges(
  present: Looking,
  { wireTheme, wireMode, wireAccent, wireFont }: LookRiders,
): { prop: string; value: unknown }[] {
  const isTheme = typeof wireTheme === 'string' && Object.hasOwn(THEME_LABELS, wireTheme);
  const font = wireFont !== present.getWireFont() && typeof wireFont === 'string';
  return [
    isTheme && wireTheme !== present.wireTheme && { prop: 'wireTheme', value: wireTheme },
    (wireMode === 'light' || wireMode === 'dark') && wireMode !== present.wireMode && { prop: 'wireMode', value: wireMode },
    typeof wireAccent === 'string' && wireAccent !== present.wireAccent && { prop: 'wireAccent', value: wireAccent },
    font && { prop: 'fontType', value: wireFont || defaultFont },
    font && { prop: 'isGoogleFontUsed', value: wireFont !== '' },
  ].filter((change) => change !== false);
}
