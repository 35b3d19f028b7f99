import { builtInFontId, type FontChoice } from '#common/fonts/local-fonts.ts';
import { pictureAddress, thumbnailAddress } from '#common/media/picture-address.ts';
import { tally } from '#common/utils/tally.ts';
import { shownColors } from '../../components/base/properties.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';

export interface UsedPicture {
  readonly imageID: string;
  readonly url: string;
}

/** The colours, fonts and icons that a page uses; colours and fonts with the most frequent first. */
export interface StyleGuideData {
  readonly colors: readonly { readonly hex: string; readonly count: number }[];
  readonly fonts: readonly { readonly fontType: string; readonly count: number }[];
  readonly images: readonly UsedPicture[];
  readonly icons: readonly UsedPicture[];
}

type Values = Readonly<Record<string, unknown>>;

export function analyse(components: readonly QZ_Component[]): StyleGuideData {
  const colors = components.flatMap((component) => colorPropertiesOf(component).flatMap(({ shown }) => shown));
  const ids = [...new Set(components.flatMap((component) => pictureIdOf(component) || []))];
  const isIcon = (id: string) => id.startsWith('/svg/');
  return {
    colors: tally(colors).map(([hex, count]) => ({ hex, count })),
    fonts: tally(components.flatMap((component) => fontNameOf(component) || [])).map(([fontType, count]) => ({ fontType, count })),
    images: ids.filter((id) => !isIcon(id)).map((imageID) => ({ imageID, url: pictureAddress(imageID) })),
    icons: ids.filter(isIcon).map((imageID) => ({ imageID, url: pictureAddress(imageID) })),
  };
}

/**
 * The properties of a component that hold colours, each with those of them that can be seen, as "#RRGGBB". The sheet of a single component
 * names its colours by a list for each kind instead.
 */
export function colorPropertiesOf({ e2xml }: QZ_Component): { name: string; shown: string[] }[] {
  const values: Values = e2xml.settings.properties;
  return Object.keys(values)
    .filter((name) => /colou?r/i.test(name))
    .map((name) => ({ name, shown: [...new Set(shownOf(name, values).flatMap((color) => toGuideColor(color) ?? []))] }));
}

function shownOf(name: string, values: Values): unknown[] {
  const all = [values[name]].flat();
  const type = values[name.replace(/Colors?$/, 'Type')];
  const hasNoBorder = values.borderShow === false || Boolean(values.imageID);
  if ((name.startsWith('border') && hasNoBorder) || (name === 'fontColor' && showsNoText(values))) return [];
  return [...shownColors(type, all)];
}

const showsNoText = ({ text, showAltText }: Values) => text === '' || showAltText === false;

/** A colour as the style guide lists it; undefined for one that is transparent or not written in hexadecimal. */
export function toGuideColor(value: unknown): string | undefined {
  const text = String(value).trim().toUpperCase();
  const hex = text.length === 4 ? text.replace(/[^#]/g, '$&$&') : text;
  return /^#[0-9A-F]{6}$/.test(hex) ? hex : undefined;
}

/** The font of a component; empty for one that shows no letters. */
export function fontNameOf(component: QZ_Component): string {
  const { fontType = '', isGoogleFontUsed } = component as FontChoice;
  if (showsNoText(component.e2xml.settings.properties)) return '';
  return isGoogleFontUsed ? fontType : builtInFontId(fontType);
}

export function pictureIdOf(component: QZ_Component): string {
  const { SVGUrl, imageID } = component as { SVGUrl?: string; imageID?: string };
  return SVGUrl || imageID || '';
}

/** The project's library and the store have thumbnails; a picture from anywhere else shows itself. */
export function getImageThumbnailUrl({ imageID, url }: UsedPicture): string {
  if (imageID.includes('lattico/store/')) return insertThumbnailInUrl(url);
  return (!qz_main.FILEMODE && thumbnailAddress(imageID)) || url;
}

export const insertThumbnailInUrl = (url: string): string => (url.includes('.svg') ? url : url.replace(/\/[^/]*$/, '/thumbnails$&'));
