/*
 * Works out the brand of a web page: its name, logos, icon, colours and fonts, along with its
 * words. The page is parsed once, and the same tree serves the computed looks, the meta tags and
 * the search for logos. Colours and fonts are counted from the looks, while logos are chosen by
 * what their attributes and surroundings say. A shorter way gives colours and fonts alone.
 */
import { DomUtils } from 'htmlparser2';
import type { SiteBrand } from '#contract/brand-kit-calls.ts';
import { cutText } from '#contract/cut-text.ts';
import { decoded } from '#contract/decoded.ts';
import { parseShallow } from '../base/shallow.ts';
import { type Document, isElement, type ParsedElement } from './dom.ts';
import { elementLooks } from './page-styles.ts';
import { colorsIn, fontsIn } from './site-colors.ts';

/** A web page with its style sheets. */
export interface StyledPage {
  readonly html: string;
  readonly title: string;
  readonly url: string;
}

/** What a page tells of its brand, and all its words. */
export interface PageBrand extends Pick<SiteBrand, 'name' | 'colors' | 'fonts'> {
  readonly words: string;
  readonly logo: FoundLogo | undefined;
  readonly dark: FoundLogo | undefined;
  readonly icon: FoundLogo | undefined;
}

export function brandOfPage({ html, title, url }: StyledPage): PageBrand {
  const page = parseWhole(html);
  const looks = elementLooks(page);
  // The first meta tag of that name counts, and property goes before name where a tag has both. A
  // missing one gives an empty text, so that the callers can fall through with ||.
  const meta = (name: string) =>
    DomUtils.findOne(
      ({ name: tag, attribs }) => tag === 'meta' && (attribs.property ?? attribs.name) === name,
      page.children,
    )?.attribs.content?.trim() ?? '';
  return {
    ...logosIn(page, url),
    name: cutText(meta('og:site_name') || meta('application-name') || nameIn(title, url), 100),
    colors: colorsIn(looks, meta('theme-color')),
    fonts: fontsIn(looks),
    words: DomUtils.textContent(page.children.filter((node) => !isElement(node) || node.name !== 'style')),
  };
}

/** The colours and fonts that a page shows. */
export function stylesOfPage(html: string): Pick<SiteBrand, 'colors' | 'fonts'> {
  const looks = elementLooks(parseWhole(html));
  return { colors: colorsIn(looks), fonts: fontsIn(looks) };
}

/** Rules of the whole page need the elements that a browser would add. */
const parseWhole = (html: string) => parseShallow(/<body[\s>]/i.test(html) ? html : `<html><body>${html}</body></html>`);

/** The name in a title: of "Shoes for everybody | Acme" the part that the address has too, or else the shortest. */
function nameIn(title: string, url: string): string {
  const host = new URL(url).hostname.replace(/^www\./, '').replace(/\.[^.]+$/, '');
  // A separator needs a blank on both sides, so a hyphenated name stays in one piece.
  const parts = title.split(/ [|–—·:-] /).filter(Boolean);
  const plain = (text: string) => text.toLowerCase().replaceAll(/[^\p{L}\d]/gu, '');
  const named = parts.find((part) => plain(host).includes(plain(part)) || plain(part).includes(plain(host)));
  // A title that is only "Home" leaves nothing here, and the host becomes the name.
  const others = parts.filter((part) => !/^(home|homepage|welcome|start)$/i.test(part)).sort((one, other) => one.length - other.length);
  return named ?? others[0] ?? host;
}

/** The address of a picture, or a drawing that stands in the page. */
export interface FoundLogo {
  readonly name: string;
  readonly address?: string;
  readonly drawing?: string;
}

function logosIn(page: Document, url: string): { logo: FoundLogo | undefined; dark: FoundLogo | undefined; icon: FoundLogo | undefined } {
  const pictures = DomUtils.findAll(({ name }) => name === 'img' || name === 'svg', page.children);
  // "Our partners" have logos too, further down.
  const isLogo = (element: ParsedElement) =>
    /logo|brand/i.test(saidOf(element)) && !/partner|client|customer|sponsor|payment/i.test(saidOf(element));
  const isAtTop = (element: ParsedElement) =>
    around(element).some(({ name, attribs }) => name === 'header' || name === 'nav' || attribs.role === 'banner');
  // From the surest to the least sure: logos at the top, logos anywhere, then any picture at the
  // top. A picture may be listed twice, which does no harm as only the first fit is taken.
  const found = [...pictures.filter((each) => isLogo(each) && isAtTop(each)), ...pictures.filter(isLogo), ...pictures.filter(isAtTop)];
  const isForDark = (element: ParsedElement) =>
    /white|light|invert|negative|dark-?mode/i.test(`${element.attribs.src} ${element.attribs.class}`);
  // One meant for a light ground is preferred; where all are for dark, the first serves as the
  // logo.
  const logo = found.find((each) => !isForDark(each)) ?? found[0];
  // Pictures that are merely at the top do not do here: a dark logo has to be named as one.
  const dark = found.find((each) => each !== logo && isLogo(each) && isForDark(each));
  // The largest comes first, and those of equal size keep the order of the page. Files ending in
  // .ico are passed over.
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

/**
 * "180x180" counts as 180; "any" or no size counts as 0.
 */
const sizeOf = ({ attribs }: ParsedElement) => Number.parseInt(attribs.sizes ?? '', 10) || 0;

/**
 * The nearest parent comes first, which saidOf needs as it takes only three. The walk ends at the
 * document, which has no attributes.
 */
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

/**
 * An img is named by the last part of its path: "/img/logo.png?v=2" gives "logo.png". A data
 * address has no such part, so its alt text is used.
 */
function pictureOf(element: ParsedElement, url: string): FoundLogo {
  const { src = '', alt } = element.attribs;
  if (element.name === 'img') {
    const address = URL.parse(src, url)?.href ?? '';
    return {
      name: address.startsWith('data:') ? alt || 'logo' : decoded(address.replace(/[?#].*$/, '').replace(/^.*\//, '')) || 'logo',
      address,
    };
  }
  // Within HTML a drawing needs no namespace, but as a file of its own it does. This writes into
  // the parsed page itself.
  element.attribs.xmlns ??= 'http://www.w3.org/2000/svg';
  return { name: 'logo.svg', drawing: DomUtils.getOuterHTML(element, { xmlMode: true }) };
}
