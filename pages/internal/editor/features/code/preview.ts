import { dataAddress } from '#common/media/data-file.ts';
import { fetchFile } from '#common/media/picture-address.ts';
import { fetchFromService } from '#common/remote.ts';
import { htmlEncode } from '#common/utils/escaping.ts';
import { type CodeType, codeTypeOf } from '#contract/code-types.ts';
import { embeddedCodePath, longestCode } from '#contract/embedded-code.ts';
import type { DesignElement } from '#contract/powerups/design.ts';
import type { CodeMetadata } from '#contract/records/CodeFileRecord.ts';

/** The styles of each framework, which need no network. */
const styles: Readonly<Record<string, (page: Document) => Promise<string>>> = {
  ct_tailwind: async (page) => (await import('../../components/web/utility-classes.ts')).rulesFor(page.documentElement),
  ct_bootstrap: async () => (await import('bootstrap/dist/css/bootstrap.min.css?inline')).default,
  ct_bulma: async () => (await import('bulma/css/bulma.min.css?inline')).default,
};

/**
 * The address of a page that shows the code, once. Nobody has read it, so it runs under a host of its own, which has no access to anything
 * of the user's: styles, fonts and pictures go along.
 */
export async function previewAddress(code: string, metadata: CodeMetadata): Promise<string> {
  const type = codeTypeOf(metadata.convertType);
  const page = type.preview ? await wholePage(code, type, metadata) : textPage(code);
  const headers = { 'Content-Type': 'application/json' };
  const reply = await fetchFromService(embeddedCodePath, { method: 'POST', headers, body: JSON.stringify({ code: page }) });
  if (!reply.ok) throw new Error('The preview could not be opened. Try again.');
  return reply.text();
}

const textPage = (code: string) => `<title>Preview</title><pre>${htmlEncode(code)}</pre>`;

async function wholePage(code: string, { id, head = '' }: CodeType, { pictures = {}, pageFonts = [] }: CodeMetadata): Promise<string> {
  const page = new DOMParser().parseFromString(code.replace(head, ''), 'text/html');
  const textContent = await styles[id]?.(page);
  if (textContent) page.head.prepend(Object.assign(page.createElement('style'), { textContent }));
  const sheets = page.querySelectorAll('link[href*="/@fontsource/"]');
  if (sheets.length > 0) {
    for (const sheet of sheets) sheet.remove();
    page.head.append(Object.assign(page.createElement('style'), { textContent: await fontsFor(page, pageFonts) }));
  }
  if (!page.title) page.title = 'Preview';
  const write = () => page.documentElement.outerHTML;
  const plain = write();
  const used = [...page.querySelectorAll('img')].flatMap((image) => {
    const address = pictures[image.getAttribute('src')?.replace(/^\.?\//, '') ?? ''];
    return address ? [{ image, address }] : [];
  });
  for (const { image, address } of used) image.src = await smallCopy(address).catch(() => '');
  const whole = write();
  return whole.length < longestCode ? whole : plain;
}

/** The faces that the words of a page need. It is shown without one that cannot be had. */
async function fontsFor(page: Document, families: readonly string[]): Promise<string> {
  const { fontCss } = await import('../../powerups/design/files/font-css.ts');
  const text = page.body.textContent;
  const els = families.flatMap((font) => [400, 700].map((weight) => ({ type: 'text', font, weight, text }) as DesignElement));
  return fontCss({ els }).catch(() => '');
}

/** Wider ones would only make the page heavier. */
const smallCopy = async (address: string) => smallPicture(await (await fetchFile(address)).blob(), 900);

/** A picture as an address that holds it. */
export async function smallPicture(file: Blob, widest: number): Promise<string> {
  if (file.type.includes('svg')) return dataAddress(file);
  const picture = await createImageBitmap(file);
  const scale = Math.min(1, widest / picture.width);
  const canvas = new OffscreenCanvas(Math.ceil(picture.width * scale), Math.ceil(picture.height * scale));
  canvas.getContext('2d')?.drawImage(picture, 0, 0, canvas.width, canvas.height);
  return dataAddress(await canvas.convertToBlob({ type: 'image/webp', quality: 0.7 }));
}
