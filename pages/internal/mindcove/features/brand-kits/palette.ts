import type { QZ_Image } from '#common/records/QZ_Image.ts';
import { type BrandKit, type ColorRoles, colorRoles, kitLogoOf } from '#contract/brand-kits.ts';
import { matchesSearch } from '#contract/search.ts';
import { colorThumb } from '#editor/components/library/color-thumb.ts';
import type { LibraryItem, LibraryPack } from '#editor/components/library/LibraryProvider.ts';
import type { QZ_Component } from '#editor/model/QZ_Component.ts';

/** The brand content of a library item: a logo, the colours, or the whole kit to look at. */
export interface BrandPayload {
  readonly brandKit: string;
  readonly brandLogo?: string;
  readonly brandColors?: true;
  readonly brandView?: true;
}

/** A frame that takes pictures, and perhaps the colours of a card. */
export interface BrandFrame extends QZ_Component {
  addPictureFromPalette(image: QZ_Image, x?: number, y?: number): void;
  applyKitColors?(roles: ColorRoles): unknown;
}

export const takesPictures = (component: QZ_Component): component is BrandFrame => 'addPictureFromPalette' in component;

export const kitColors = ({ colors }: BrandKit): string[] => colors.map(({ hex }) => hex);

/** The library pack of the team's brand; undefined without a kit. */
export function brandPack([first]: readonly BrandKit[]): LibraryPack | undefined {
  return first && { id: 'brand', name: 'Brand', icon: kitLogoOf(first, 'main')?.url ?? colorsTile(kitColors(first).slice(0, 3)) };
}

/** The logos of all kits, and what else can be done with them, as far as they are called so. */
export function brandItems(kits: readonly BrandKit[], component: BrandFrame, query: string): LibraryItem<BrandPayload>[] {
  const sought = query.trim();
  return kits.flatMap((kit) => {
    const { id: brandKit, name, logos } = kit;
    const colors = kitColors(kit);
    const items = [
      ...logos.map(({ id, name, url }) => ({ label: name, thumb: url, payload: { brandKit, brandLogo: id } })),
      ...(colors.length > 0 && component.applyKitColors
        ? [{ label: 'Apply colours', thumb: colorsTile(colors), payload: { brandKit, brandColors: true as const } }]
        : []),
      { label: 'View kit', thumb: viewTile(colors), payload: { brandKit, brandView: true as const } },
    ];
    const group = kits.length > 1 ? name : '';
    return items.filter(({ label }) => matchesSearch(`${label}\n${name}`, sought)).map((item) => ({ ...item, group }));
  });
}

/** The colours of each kit that has some. */
export const colourCards = (kits: readonly BrandKit[], query: string): LibraryItem<BrandPayload>[] =>
  kits
    .filter(({ name, colors }) => colors.length > 0 && matchesSearch(name, query))
    .map((kit) => ({ label: kit.name, thumb: colorThumb(colorRoles(kitColors(kit))), payload: { brandKit: kit.id, brandColors: true } }));

const picture = (width: number, height: number, content: string) =>
  `data:image/svg+xml;charset=utf-8,${encodeURIComponent(`<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="0 0 ${width} ${height}">${content}</svg>`)}`;

/** A stripe for each colour. */
function colorsTile(colors: readonly string[]): string {
  const width = 120 / (colors.length || 1);
  return picture(
    120,
    60,
    colors.map((color, index) => `<rect x="${index * width}" width="${width}" height="60" fill="${color}"/>`).join(''),
  );
}

function viewTile(colors: readonly string[]): string {
  const shown = colors.slice(0, 4);
  const dot = (color: string, index: number) =>
    `<circle cx="${60 - (shown.length - 1) * 11 + index * 22}" cy="30" r="8" fill="${color}" stroke="#d0d5dd"/>`;
  const card = '<rect x="1" y="1" width="118" height="58" rx="8" fill="#ffffff" stroke="#d0d5dd"/>';
  return picture(120, 60, card + shown.map(dot).join(''));
}
