import { html, type TemplateResult } from 'lit';
import { whenSheetReady } from '#common/fonts/local-fonts.ts';
import { addressOnWeb } from '#common/media/outside-picture.ts';
import { shownAddress } from '#common/media/picture-address.ts';
import { htmlDecode, htmlEncode } from '#common/utils/escaping.ts';
import { sanitizeHTML, sanitizeHTMLTags } from '#common/utils/sanitise.ts';
import { folderMark, libraryAddress } from '#contract/picture-addresses.ts';

/** The `text` that a block stores for this HTML. Throws rather than let anything pass unchecked. */
export function storedText(markup: string): string {
  const folder = qz_main.fileProjDir;
  return htmlEncode(sanitizeHTMLTags(sanitizeHTML(folder ? markup.replaceAll(folder, folderMark) : markup)));
}

export const blockMarkup = (text: string): string => htmlDecode(String(text));

/** We reach into it, and no script runs in it: not even one that has got past the sanitiser. */
export const blockFrame = (loaded: (event: Event) => void): TemplateResult =>
  html`<iframe class="qzBlockFrame" aria-label="Custom HTML" sandbox="allow-same-origin" srcdoc="<!doctype html>" tabindex="-1" @load=${loaded}></iframe>`;

export interface BlockContent {
  /** The markup, which may come from anybody. */
  readonly markup: string;
  readonly hasUtilities: boolean;
  readonly family: string;
}

const shown = new WeakMap<Document, BlockContent>();

/** Shows HTML in a loaded frame, with its styles. The same content again changes nothing. */
export async function fillBlockFrame(frame: HTMLIFrameElement, content: BlockContent): Promise<void> {
  const page = frame.contentDocument;
  if (!page?.body || JSON.stringify(shown.get(page)) === JSON.stringify(content)) return;
  shown.set(page, content);
  const { markup, hasUtilities, family } = content;
  const [utilities] = await Promise.all([hasUtilities ? import('./utility-classes.ts') : undefined, whenSheetReady(family)]);
  if (shown.get(page) !== content) return;
  // A file that was exported from the service has brought its pictures along.
  const local = (folder: string) => markup.replace(libraryAddress, `${folderMark}/$1`).replaceAll(folderMark, folder);
  page.body.innerHTML = sanitizeHTMLTags(withAddresses(qz_main.fileProjDir ? local(qz_main.fileProjDir) : markup, addressShown));
  const base = `html { overflow: hidden } body { margin: 0; font-family: ${CSS.escape(family)}, sans-serif }`;
  const textContent = [utilities?.rulesFor(page.body), fontRules(family), base].join('\n');
  page.head.replaceChildren(Object.assign(page.createElement('style'), { textContent }));
  lendLoadedFonts(family, page);
}

/** The frame no longer shows what it was filled with. */
export const forgetContent = ({ contentDocument }: HTMLIFrameElement): unknown => contentDocument && shown.delete(contentDocument);

/** The content of the frame as it is stored, with each picture at its own address. */
export const markupShown = (body: HTMLElement): string => withAddresses(body.innerHTML, addressOnWeb);

const addressShown = (address: string) => (address.includes('/') && shownAddress(address)) || address;

const attributes = ['src', 'srcset', 'poster', 'background', 'style', 'href', 'xlink:href'] as const;

/** HTML with another address for each picture. Nothing is loaded meanwhile. */
function withAddresses(markup: string, change: (address: string) => string): string {
  const holder = document.createElement('template');
  holder.innerHTML = markup;
  const inCSS = (css: string) =>
    css.replaceAll(/url\(\s*(["']?)(.*?)\1\s*\)/g, (whole, _quote, address: string) => {
      const changed = isPicture(address) ? change(address) : address;
      return changed === address ? whole : `url(${JSON.stringify(changed)})`;
    });
  const inSet = (set: string) => {
    const pictures = set.split(/,\s+|(?<=\s[\d.]+[wx]),/);
    return pictures.map((each) => each.trim().replace(/^\S+/, change)).join(', ');
  };
  const changes = { src: change, srcset: inSet, poster: change, background: change, style: inCSS, href: change, 'xlink:href': change };
  for (const element of holder.content.querySelectorAll('*')) {
    if (element.localName === 'style') element.textContent = inCSS(element.textContent);
    for (const name of attributes) {
      const value = element.getAttribute(name);
      // Sound and videos come from where they lie.
      if (!value || (name === 'src' && !element.matches('img, input'))) continue;
      if (name.endsWith('href') && !element.matches('image, feImage')) continue;
      const changed = changes[name](value);
      if (changed !== value) element.setAttribute(name, changed);
    }
  }
  return holder.innerHTML;
}

/** Style sheets name fonts, other sheets and parts of the page too. */
const isPicture = (address: string) => !/^#|\.(?:woff2?|ttf|otf|eot|css)\b|^data:(?!image)/i.test(address);

const isOf = (family: string, quoted: string) => quoted.replace(/^["']|["']$/g, '') === family;

/** A frame knows none of the fonts of its window. */
function fontRules(family: string): string {
  const own = [...document.styleSheets].filter(({ href }) => !href || href.startsWith(location.origin));
  const faces = own.flatMap(({ cssRules }) => [...cssRules].filter((rule) => rule instanceof CSSFontFaceRule));
  return faces.flatMap(({ style, cssText }) => (isOf(family, style.getPropertyValue('font-family')) ? cssText : [])).join('\n');
}

function lendLoadedFonts(family: string, page: Document): void {
  for (const face of document.fonts) {
    try {
      if (isOf(family, face.family)) page.fonts.add(face);
    } catch {
      // A face that came from a style sheet cannot be lent. The frame has its rule instead, by `fontRules`.
    }
  }
}
