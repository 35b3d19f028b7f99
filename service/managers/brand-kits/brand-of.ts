import { colord } from 'colord';
import { brandInstructions } from '#contract/brand-kits.ts';
import { isRecord } from '#contract/plain-data.ts';
import type { Brand, BrandPicture } from '../../ai/brand.ts';
import type { Writing } from '../../ai/Requests.ts';
import { brandPartsOf, saysColors } from '../skills/output-types.ts';
import { BrandKits } from './BrandKits.ts';

/** The brand that goes with a request, as far as content of this kind can use it. Nothing without one. */
export function brandOf(asking: Writing, kind: string): Brand | undefined {
  const { data } = asking;
  const { brandKit } = data;
  // A logo may come alone.
  const logo = brandPartsOf(kind).includes('logo') ? pictureIn(data, 'brandLogo') : undefined;
  if (!brandKit) return logo && { words: '', colors: [], headingFont: '', bodyFont: '', logo };
  const kit = asking.desk
    ? brandKit.look && { name: brandKit.name, ...brandKit.look }
    : asking.caller.service.use(BrandKits).find(asking.caller.user, brandKit.id);
  // Deleted meanwhile: what the window knows of it is all there is.
  if (!kit) return { words: brandKit.instructions, colors: [], headingFont: '', bodyFont: '', logo };
  const parts = brandPartsOf(kind);
  const words = saysColors(kind) ? parts : [];
  const [hasColors, hasFonts] = [parts.includes('colours'), parts.includes('fonts')];
  return {
    words: kit.notes || words.length > 0 ? brandInstructions(kit, words) : '',
    colors: hasColors ? kit.colors.map(({ hex }) => colord(hex).alpha(1).toHex()) : [],
    headingFont: hasFonts ? kit.headingFont : '',
    bodyFont: hasFonts ? kit.bodyFont : '',
    ...(logo && { logo, logoDark: pictureIn(data, 'brandLogoDark') }),
  };
}

function pictureIn(data: Readonly<Record<string, unknown>>, name: string): BrandPicture | undefined {
  const [id, url, w, h] = ['Id', 'Url', 'W', 'H'].map((part) => data[name + part]);
  if (typeof id !== 'string' || typeof url !== 'string' || !id || !url || isRecord(w)) return undefined;
  return { id, url, w: Number(w) || 0, h: Number(h) || 0 };
}
