import { colord } from 'colord';
import { style } from '#contract/ai/assistant.ts';
import { type BrandKit, brandInstructions } from '#contract/brand-kits.ts';
import { isRecord } from '#contract/plain-data.ts';
import type { Brand, BrandPicture } from '../../ai/layouts/brand.ts';
import type { AnyAsking } from '../../ai/Requests.ts';
import { brandPartsOf } from '../skills/output-types.ts';
import { BrandKits } from './BrandKits.ts';

/** The brand that goes with a request, as far as what is asked for can use it. Nothing without one. */
export function brandOf(asking: AnyAsking, asked: string): Brand | undefined {
  const { data } = asking;
  const { brandKit } = data;
  // A logo may come alone.
  const logo = brandPartsOf(asked).includes('logo') ? pictureIn(data, 'brandLogo') : undefined;
  const look = brandKit ? undefined : lookOf(data.style);
  if (!brandKit && !look) return logo && { words: '', colors: [], headingFont: '', bodyFont: '', logo };
  const kit = look ?? kitOf(asking);
  // Deleted meanwhile: what the window knows of it is all there is.
  if (!kit) return { words: brandKit?.instructions ?? '', colors: [], headingFont: '', bodyFont: '', logo };
  const parts = brandPartsOf(asked);
  const [hasColors, hasFonts] = [parts.includes('colours'), parts.includes('fonts')];
  return {
    words: kit.notes || parts.length > 0 ? brandInstructions(kit, parts) : '',
    colors: hasColors ? kit.colors.map(({ hex }) => colord(hex).alpha(1).toHex()) : [],
    headingFont: hasFonts ? kit.headingFont : '',
    bodyFont: hasFonts ? kit.bodyFont : '',
    ...(logo && { logo, logoDark: pictureIn(data, 'brandLogoDark') }),
  };
}

function kitOf({ data: { brandKit }, ...asking }: AnyAsking) {
  if (asking.desk) return brandKit?.look && { name: brandKit.name, ...brandKit.look };
  return brandKit && asking.caller.service.use(BrandKits).find(asking.caller.user, brandKit.id);
}

/** The colours and fonts of a page that the user has attached. The largest font is that of its headings. */
function lookOf(given: unknown): Omit<BrandKit, 'id' | 'logos' | 'canEdit'> | undefined {
  const { data } = style.safeParse(given);
  if (!data || data.colors.length + data.fonts.length === 0) return undefined;
  const [largest] = data.fonts.toSorted((one, other) => other.fontSize - one.fontSize);
  // The greys of texts and lines are no colours that one would know a page by.
  const isGrey = ({ hex }: { hex: string }) => colord(hex).toHsl().s < 20;
  const colors = data.colors.toSorted((one, other) => Number(isGrey(one)) - Number(isGrey(other))).map(({ hex }) => ({ name: '', hex }));
  return { name: 'of this page', colors, headingFont: largest?.fontType ?? '', bodyFont: data.fonts[0]?.fontType ?? '', notes: '' };
}

function pictureIn(data: Readonly<Record<string, unknown>>, name: string): BrandPicture | undefined {
  const [id, url, w, h] = ['Id', 'Url', 'W', 'H'].map((part) => data[name + part]);
  if (typeof id !== 'string' || typeof url !== 'string' || !id || !url || isRecord(w)) return undefined;
  return { id, url, w: Number(w) || 0, h: Number(h) || 0 };
}
