import { luminanceOf } from './powerups/design/colors.ts';

export interface BrandColor {
  /** May be empty. */
  readonly name: string;
  /** Begins with "#". */
  readonly hex: string;
}

/** The main logo, unless it is one of the others. A kit has at most one of each. */
export interface BrandLogo {
  readonly id: string;
  /** The name of the file. */
  readonly name: string;
  readonly url: string;
  /** The logo is for dark backgrounds. */
  readonly dark: boolean;
  /** The small square mark. */
  readonly icon?: true;
}

/** What a team's things look and sound like. */
export interface BrandKit {
  readonly id: string;
  readonly name: string;
  /** The most important first. */
  readonly colors: readonly BrandColor[];
  readonly logos: readonly BrandLogo[];
  /** Families of the directory of web fonts; where one is empty, the AI chooses. */
  readonly headingFont: string;
  readonly bodyFont: string;
  /** The voice and the rules. */
  readonly notes: string;
  /** Whether who asks may change and delete it. */
  readonly canEdit: boolean;
}

/** What a request to the AI can take of a kit besides its voice and rules, in this order. */
export const brandParts = ['colours', 'fonts', 'logo'] as const;
export type BrandPart = (typeof brandParts)[number];

/** The name of one of the actions in `brand-kit-calls.ts` follows it. */
export const brandKitsPath = '/call/api/brandkits/';

/** The largest logo that can be uploaded, in bytes. */
export const largestLogo = 5 * 2 ** 20;
export const mostBrandColors = 12;

export const logoKinds = ['main', 'dark', 'icon'] as const;
export type LogoKind = (typeof logoKinds)[number];

export const kindOfLogo = ({ dark, icon }: { dark?: boolean; icon?: boolean }): LogoKind => (icon ? 'icon' : dark ? 'dark' : 'main');

export const kitLogoOf = ({ logos }: Pick<BrandKit, 'logos'>, kind: LogoKind): BrandLogo | undefined =>
  logos.find((logo) => kindOfLogo(logo) === kind);

/** What the AI reads of a kit: all of it, or only the parts that can be used. */
export function brandInstructions(
  { name, colors, headingFont, bodyFont, notes }: Pick<BrandKit, 'name' | 'colors' | 'headingFont' | 'bodyFont' | 'notes'>,
  parts: readonly BrandPart[] = brandParts,
): string {
  // Told of a logo that it does not get, a model makes one up.
  const look = parts.length > 0 && !parts.includes('logo') ? 'colours and fonts' : 'colours, fonts and logo';
  const [hasColors, hasFonts] = [parts.includes('colours') && colors.length > 0, parts.includes('fonts')];
  return [
    `Use the brand ${name}. Its ${look} take priority over any other visual direction; other instructions decide the content and structure.`,
    hasColors &&
      `Brand colours, most important first: ${colors.map((color) => (color.name ? `${color.name} ${color.hex}` : color.hex)).join(', ')}.`,
    hasFonts && headingFont && `Heading font: ${headingFont}.`,
    hasFonts && bodyFont && `Body font: ${bodyFont}.`,
    notes,
  ]
    .filter(Boolean)
    .join('\n');
}

/** The colours of a card, with which a frame is recoloured. */
export interface ColorRoles {
  readonly bg: string;
  readonly surface: string;
  readonly ink: string;
  readonly muted: string;
  readonly accent: string;
  readonly accent2: string;
}

/** The lightest is the ground, the darkest the ink, and the others are accents in their order. */
export function colorRoles(colors: readonly string[]): ColorRoles {
  const sorted = colors.toSorted((one, other) => luminanceOf(other) - luminanceOf(one));
  const isPair = sorted.length > 1;
  const [bg = '', ink = ''] = isPair ? [sorted[0], sorted.at(-1)] : ['#ffffff', '#1d2939'];
  const [accent = ink, accent2 = accent] = isPair ? colors.filter((color) => color !== bg && color !== ink) : colors;
  return { bg, surface: bg, ink, muted: ink, accent, accent2 };
}
