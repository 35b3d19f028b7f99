import { dataAddress } from '#common/media/data-file.ts';
import { sanitizeSvgData } from '#common/utils/sanitise.ts';
import { largestLogo } from '#contract/brand-kits.ts';

export const logoTypes = ['image/png', 'image/jpeg', 'image/webp', 'image/gif', 'image/svg+xml'];

/** A logo in the form: one that the kit has already, or a new one as a data address. */
export type FormLogo = { readonly name: string; readonly url: string; readonly id?: string };

/** Reads a chosen file. Rejects with what the user should read. */
export async function readLogo(file: File): Promise<FormLogo> {
  if (file.size > largestLogo) throw new Error('That file is too big. Logos can be up to 5 MB.');
  if (!logoTypes.includes(file.type)) throw new Error(noPicture);
  const dataUrl = await dataAddress(file).catch(() => {
    throw new Error('This file cannot be read.');
  });
  return cleanLogo({ name: file.name, dataUrl });
}

/** A vector picture is made harmless before anybody sees or keeps it. */
export async function cleanLogo({ name, dataUrl }: { name: string; dataUrl: string }): Promise<FormLogo> {
  const [, base64] = /^data:image\/svg\+xml[^,]*;base64,(.*)$/s.exec(dataUrl) ?? [];
  if (base64 === undefined) return { name, url: dataUrl };
  const text = new TextDecoder().decode(Uint8Array.from(atob(base64), (letter) => letter.charCodeAt(0)));
  const picture = new DOMParser().parseFromString(sanitizeSvgData(text), 'text/html').querySelector('svg');
  if (!picture) throw new Error(noPicture);
  // As a file of its own it has to say what it is.
  return { name, url: await dataAddress(new Blob([new XMLSerializer().serializeToString(picture)], { type: 'image/svg+xml' })) };
}

const noPicture = 'This file is no picture. Choose a PNG, JPEG, WebP, GIF or SVG file.';
