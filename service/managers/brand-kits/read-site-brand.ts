import { DomUtils } from 'htmlparser2';
import { z } from 'zod';
import type { SiteBrand, SiteLogo } from '#contract/brand-kit-calls.ts';
import { largestLogo } from '#contract/brand-kits.ts';
import { decoded } from '#contract/decoded.ts';
import { Requests } from '../../ai/Requests.ts';
import { modelInstructions } from '../../ai/writers.ts';
import type { Caller } from '../../base/Caller.ts';
import { fetchOutside } from '../../base/fetch-outside.ts';
import { inTurns } from '../../base/one-at-a-time.ts';
import { parseShallow } from '../../base/shallow.ts';
import { readWebPage } from '../ai/web-page.ts';
import { type Document, isElement, type ParsedElement } from './dom.ts';
import { elementLooks } from './page-styles.ts';
import { colorsIn, fontsIn } from './site-colors.ts';

const reading = inTurns(2);

/** What a web site tells of its brand. Only the voice needs a model. */
export async function readSiteBrand(caller: Caller, address: string): Promise<SiteBrand> {
  // Others need not wait for the model.
  const { brand, voice } = await reading(async () => {
    const { html, title, url } = await readWebPage(address.trim().replace(/^(?!https?:\/\/)/i, 'https://'));
    // Rules of the whole page need the elements that a browser would add.
    const page = parseShallow(/<body[\s>]/i.test(html) ? html : `<html><body>${html}</body></html>`);
    const looks = await elementLooks(page);
    const meta = (name: string) =>
      DomUtils.findOne(
        ({ name: tag, attribs }) => tag === 'meta' && (attribs.property ?? attribs.name) === name,
        page.children,
      )?.attribs.content?.trim() ?? '';
    const { logo, dark, icon } = logosIn(page, url);
    const words = DomUtils.textContent(page.children.filter((node) => !isElement(node) || node.name !== 'style'));
    const voice = voiceOf(caller, words, title);
    const [main, logoDark, logoIcon] = await Promise.all(
      [logo, dark, icon].map((found) => found && fetchLogo(found).catch(() => undefined)),
    );
    const brand = {
      name: (meta('og:site_name') || meta('application-name') || nameIn(title, url)).slice(0, 100),
      colors: colorsIn(looks, meta('theme-color')),
      fonts: fontsIn(looks),
      ...(main && { logo: main }),
      ...(logoDark && { logoDark }),
      ...(logoIcon && { logoIcon }),
    };
    return { brand, voice };
  }, caller.user.username);
  return { ...brand, voice: await voice };
}

/** The name in a title: of "Shoes for everybody | Acme" the part that the address has too, or else the shortest. */
function nameIn(title: string, url: URL): string {
  const host = url.hostname.replace(/^www\./, '').replace(/\.[^.]+$/, '');
  const parts = title.split(/\s+[|–—·:-]\s+/).filter(Boolean);
  const plain = (text: string) => text.toLowerCase().replaceAll(/[^\p{L}\d]/gu, '');
  const named = parts.find((part) => plain(host).includes(plain(part)) || plain(part).includes(plain(host)));
  const others = parts.filter((part) => !/^(home|homepage|welcome|start)$/i.test(part)).sort((one, other) => one.length - other.length);
  return named ?? others[0] ?? host;
}

/** The address of a picture, or a drawing that stands in the page. */
interface Found {
  readonly name: string;
  readonly address?: string;
  readonly drawing?: string;
}

function logosIn(page: Document, url: URL): { logo: Found | undefined; dark: Found | undefined; icon: Found | undefined } {
  const pictures = DomUtils.findAll(({ name }) => name === 'img' || name === 'svg', page.children);
  // "Our partners" have logos too, further down.
  const isLogo = (element: ParsedElement) =>
    /logo|brand/i.test(saidOf(element)) && !/partner|client|customer|sponsor|payment/i.test(saidOf(element));
  const isAtTop = (element: ParsedElement) =>
    around(element).some(({ name, attribs }) => name === 'header' || name === 'nav' || attribs.role === 'banner');
  const found = [...pictures.filter((each) => isLogo(each) && isAtTop(each)), ...pictures.filter(isLogo), ...pictures.filter(isAtTop)];
  const isForDark = (element: ParsedElement) =>
    /white|light|invert|negative|dark-?mode/i.test(`${element.attribs.src} ${element.attribs.class}`);
  const logo = found.find((each) => !isForDark(each)) ?? found[0];
  const dark = found.find((each) => each !== logo && isLogo(each) && isForDark(each));
  const link = (rel: RegExp, type = '') =>
    DomUtils.findAll(
      ({ name, attribs }) => name === 'link' && rel.test(attribs.rel ?? '') && `${attribs.type} ${attribs.href}`.includes(type),
      page.children,
    )
      .sort((one, other) => sizeOf(other) - sizeOf(one))
      .map(({ attribs }) => attribs.href ?? '')
      .find((href) => !/\.ico\b/i.test(href));
  const icon = link(/apple-touch-icon/i) ?? link(/\bicon\b/i, 'svg') ?? link(/\bicon\b/i);
  return {
    logo: logo && pictureOf(logo, url),
    dark: dark && pictureOf(dark, url),
    icon: icon ? { name: 'icon', address: URL.parse(icon, url)?.href ?? '' } : undefined,
  };
}

const sizeOf = ({ attribs }: ParsedElement) => Number.parseInt(attribs.sizes ?? '', 10) || 0;

function around(element: ParsedElement): ParsedElement[] {
  const parents: ParsedElement[] = [];
  for (let { parent } = element; parent && isElement(parent); { parent } = parent) parents.push(parent);
  return parents;
}

/** What the names of a picture and of what it stands in say. */
const saidOf = (element: ParsedElement): string =>
  [element, ...around(element).slice(0, 3)]
    .filter(({ name }) => name !== 'body' && name !== 'html')
    .map(({ attribs: { src, alt, class: classes, id, 'aria-label': label } }) =>
      [src?.startsWith('data:') ? '' : src, alt, classes, id, label].join(' '),
    )
    .join(' ');

function pictureOf(element: ParsedElement, url: URL): Found {
  const { src = '', alt } = element.attribs;
  if (element.name === 'img') {
    const address = URL.parse(src, url)?.href ?? '';
    return {
      name: address.startsWith('data:') ? alt || 'logo' : decoded(address.replace(/[?#].*$/, '').replace(/^.*\//, '')) || 'logo',
      address,
    };
  }
  element.attribs.xmlns ??= 'http://www.w3.org/2000/svg';
  return { name: 'logo.svg', drawing: DomUtils.getOuterHTML(element, { xmlMode: true }) };
}

async function fetchLogo({ name, address = '', drawing }: Found): Promise<SiteLogo | undefined> {
  if (drawing) return { name, dataUrl: addressOf('image/svg+xml', Buffer.from(drawing)) };
  if (/^data:image\/[\w+.-]+;base64,/.test(address)) return { name, dataUrl: address };
  const { type, body } = await fetchOutside(address, { largest: largestLogo, accept: 'image/*' });
  const [kind = ''] = type.toLowerCase().split(';');
  return /^image\/(png|jpeg|webp|gif|svg\+xml)$/.test(kind) ? { name: name.slice(0, 200), dataUrl: addressOf(kind, body) } : undefined;
}

const addressOf = (type: string, content: Buffer) => `data:${type};base64,${content.toString('base64')}`;

const voice = z.object({ voice: z.string().min(1).max(600) });

/** How the site speaks; nothing without a model, or when that does not answer in time. */
async function voiceOf({ service, user }: Caller, text: string, title: string): Promise<string> {
  const { model, credits } = service.use(Requests);
  const content = `${title}\n${text.replaceAll(/\s+/g, ' ').trim().slice(0, 4000)}`;
  const words = 'How does this brand speak?';
  const signal = AbortSignal.timeout(40_000);
  return credits
    .spend(user.username, async () => (await model.fill(voice, { ...(await modelInstructions('voice')), words, content, signal })).voice)
    .catch(() => '');
}
