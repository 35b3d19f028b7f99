import { getContrastColor, getHexColor } from '#common/utils/colours.ts';
import { isSame } from '../../model/values.ts';
import { alignedText, customCSS, evenBorder, fill, inkOnPaper, shadow, withProperties } from '../base/kind.ts';
import { Frame } from './Frame.ts';
import { areAlike, getSimpleLuminance, type Palette, THEMES, withAccent } from './themes.ts';

/** The colours that a layout takes from the palette. */
export interface Skin {
  readonly fill: string;
  readonly border: string;
  readonly borderShow: boolean;
  readonly band: string;
  readonly pill?: string;
  readonly ink: string;
}

const first = THEMES.white as Palette;
const five = <Value>(value: Value) => [value, value, value, value, value] as const;

/** The colours of a section. A theme is written down by the edit that changes it, so undo and co-editors have all of it. */
export abstract class Themed extends withProperties(
  Frame,
  { theme: 'white', themeAccent: '', layoutType: 'card', autoFontColor: true },
  { ...fill({ fillColors: [first.tint, first.tint] }), ...evenBorder(first.line, 10), ...shadow(), ...customCSS() },
  alignedText({ text: 'Section', fontSize: 16, fontWeight: 'bold', fontColor: first.ink }),
) {
  getThemePalette(): Palette | null {
    const theme = Object.hasOwn(THEMES, this.theme) && THEMES[this.theme];
    if (!theme) return null;
    return this.themeAccent ? withAccent(theme, this.themeAccent, this.getPageBackgroundColor()) : theme;
  }

  /** A light theme is a hue on paper, and gets dark with it; a colour that was set by hand stays. */
  override inkColor(): string | undefined {
    const palette = this.getThemePalette();
    if (!palette) return inkOnPaper(this);
    return getSimpleLuminance(palette.tint) < 0.5 ? undefined : first.ink;
  }

  getThemeSkin(): Skin | null {
    const palette = this.getThemePalette();
    if (!palette) return null;
    const { tint, band, line: border, base, ink, onBase, onPage } = palette;
    const plain = { fill: band, border, borderShow: areAlike(band, this.getPageBackgroundColor()), band: '' };
    if (this.layoutType === 'minimal') return { ...plain, ink: onPage };
    if (this.layoutType === 'appear') return { ...plain, ink };
    const edged = { fill: tint, border, borderShow: true };
    return this.layoutType === 'tab' ? { ...edged, band: '', pill: base, ink: onBase } : { ...edged, band, ink };
  }

  /** The width of the border is the user's: a theme only refuses an invisible one. */
  getSkinProps({ fill, border, borderShow, ink }: Skin): Partial<Themed> {
    return {
      fillColors: [fill, fill],
      fillType: 'solid',
      fillAlpha: 1,
      borderColors: five(border),
      borderShow,
      fontColor: ink,
      ...(borderShow && { borderType: five('solid' as const), ...(this.borderWidth[0] > 0 ? {} : { borderWidth: five(1) }) }),
    };
  }

  /** The colours of the button that opens the themes. */
  getChipColors(): { fill: string; edge: string } {
    const palette = this.getThemePalette();
    const fill = palette?.band ?? (this.isFilled() ? this.fillColors[0] : this.getPageBackgroundColor());
    const edge = palette?.base ?? (this.borderShow ? this.borderColors[0] : fill);
    return { fill: getHexColor(fill), edge: getHexColor(areAlike(edge, '#ffffff') ? '#33373d' : edge) };
  }

  getTitleBackdropColor(): string {
    if (this.layoutType === 'tab') return this.getThemeSkin()?.pill ?? (this.borderShow ? this.borderColors[0] : this.fillColors[0]);
    return this.layoutType === 'minimal' || !this.isFilled() ? this.getPageBackgroundColor() : this.fillColors[0];
  }

  getPageBackgroundColor(): string {
    const color = this.onPage?.overrideBackground ? this.onPage.backgroundColor : globalThis.qz_main?.gridController?.backgroundColor;
    return color?.startsWith('#') ? color : '#ffffff';
  }

  isFilled(): boolean {
    return this.fillType !== 'none' && this.fillAlpha >= 0.5;
  }

  /** What the theme, or else the automatic title colour, makes of the stored values on the page as it is now. */
  override derived(): Partial<Themed> {
    const skin = this.getThemeSkin();
    if (skin) return this.getSkinProps(skin);
    return this.autoFontColor ? { fontColor: this.readableInk } : {};
  }

  /** A colour that is set by hand releases the theme, which leaves its other colours; one for the title ends the automatic one. */
  override followEdit(changed: ReadonlySet<string>): void {
    const isRedressed = dressing.some((name) => changed.has(name));
    const wanted = Object.entries(this.derived());
    const byHand = wanted.filter(([name, value]) => changed.has(name) && name !== 'borderWidth' && !isSame(Reflect.get(this, name), value));
    if (!isRedressed && byHand.length > 0) {
      Object.assign(this, Object.fromEntries(wanted.filter(([name]) => !changed.has(name))), { theme: '', themeAccent: '' });
      if (byHand.some(([name]) => name === 'fontColor')) this.autoFontColor = false;
    }
    Object.assign(this, this.derived());
  }

  private get readableInk(): string {
    return getContrastColor(this.getTitleBackdropColor()) === 'white' ? '#ffffff' : '#000000';
  }
}

const dressing = ['theme', 'themeAccent', 'layoutType'];
