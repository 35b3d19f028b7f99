import { cutText } from '#contract/cut-text.ts';
import { possibleScale } from '#contract/main/sheets.ts';
import type { DesignPage } from '#contract/powerups/design.ts';
import { type FetchedPicture, fetchPictures } from '../../base/fetch-pictures.ts';
import { getIcons } from '../drawing/icons.ts';
import { render } from '../drawing/page.ts';
import { getWorld } from '../drawing/world.ts';
import { fontCss } from './font-css.ts';

/** In milliseconds: pictures, icons and maps that come later are left out. */
const patience = 30_000;

export interface SvgOptions {
  /** Leaves out the ground of the page, and the picture on it. */
  readonly transparent?: boolean;
  readonly scale?: number;
  readonly title?: string;
  /** Begins the ids in it, for a drawing that holds several. */
  readonly prefix?: string;
  /** False for a program that has fonts of its own. */
  readonly hasFonts?: boolean;
}

export interface MadeSvg {
  /** The markup, which needs nothing from elsewhere. */
  readonly svg: string;
  /** The addresses of pictures that could not be had, and are left out. */
  readonly missing: readonly string[];
}

/** A page as a picture of its own, with its fonts and pictures in it. */
export async function makeSvg(page: DesignPage, options: SvgOptions = {}): Promise<MadeSvg> {
  const { transparent = false, scale = 1, title = '', prefix = 'x', hasFonts = true } = options;
  const { bgImg, ...rest } = page;
  const shown: DesignPage = transparent ? { ...rest, bg: 'none' } : page;
  const [css, { map, missing }] = await Promise.all([hasFonts ? fontCss(shown) : '', images(shown), loadAssets(shown)]);
  return { svg: String(render(shown, { scale, title, fontCss: css, fontLinks: false, previews: map, prefix })), missing };
}

/** All pictures of these pages, by their stored addresses, as addresses that hold them. */
export async function images(
  ...pages: readonly Pick<DesignPage, 'bgImg' | 'els'>[]
): Promise<{ map: Map<string, string>; missing: string[] }> {
  const shown = pages.flatMap(({ els }) => els.filter(({ hidden }) => !hidden));
  const stored = [
    ...pages.map(({ bgImg }) => bgImg?.src),
    ...shown.map((element) => (element.type === 'clip' ? element.poster : element.type === 'image' ? element.src : '')),
  ];
  const addresses = [...new Set(stored.flatMap((address) => address || []))];
  const pictures: Map<string, FetchedPicture> = await fetchPictures(addresses, 'dzexport', patience);
  const missing = addresses.filter((address) => !pictures.has(address));
  return { map: new Map(addresses.map((address) => [address, pictures.get(address)?.src ?? ''])), missing };
}

/** The set of icons and the outlines of countries, where the page has some. */
export async function loadAssets({ els }: Pick<DesignPage, 'els'>): Promise<void> {
  const has = (type: string) => els.some((element) => element.type === type);
  const loading = Promise.allSettled([has('icon') && getIcons(), has('map') && getWorld()]);
  await Promise.race([loading, new Promise((resolve) => setTimeout(resolve, patience))]);
}

/** Draws an SVG in so many pixels. Rejects with "draw" or "empty". */
export async function raster(svg: string, w: number, h: number, type: 'image/png' | 'image/jpeg'): Promise<Blob> {
  const address = URL.createObjectURL(new Blob([svg], { type: 'image/svg+xml;charset=utf-8' }));
  try {
    const picture = Object.assign(new Image(), { src: address });
    await picture.decode().catch(() => {
      throw new Error('draw');
    });
    const canvas = new OffscreenCanvas(w, h);
    const pen = canvas.getContext('2d') as OffscreenCanvasRenderingContext2D;
    if (type === 'image/jpeg') {
      pen.fillStyle = '#ffffff';
      pen.fillRect(0, 0, w, h);
    }
    pen.drawImage(picture, 0, 0, w, h);
    const file = await canvas.convertToBlob({ type, quality: 0.92 });
    if (file.size === 0) throw new Error('empty');
    return file;
  } finally {
    URL.revokeObjectURL(address);
  }
}

/** The wanted scale, or the largest that a canvas can hold. */
export const fitScale = ({ w, h }: Pick<DesignPage, 'w' | 'h'>, wanted: number): number => possibleScale({ width: w, height: h }, wanted);

/** The size of an exported page in pixels. */
export function scaledPageSize(page: Pick<DesignPage, 'w' | 'h'>, scale: number): { w: number; h: number } {
  const fitted = fitScale(page, scale);
  return { w: Math.max(1, Math.round(page.w * fitted)), h: Math.max(1, Math.round(page.h * fitted)) };
}

/** The name of a file without its ending. */
export const fileBase = (title: string): string => cutText(fileName(title).replace(/^\.+/, ''), 80).trim() || 'design';

/** A name that every system takes. */
export const fileName = (name: string): string => cutText(name.replaceAll(/[\\/:*?"<>|]+/g, '-'), 120);
