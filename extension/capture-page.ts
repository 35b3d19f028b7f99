import { measureElements } from '#common/measure-elements.ts';
import { dataAddress } from '#common/media/data-file.ts';
import type { ClippedPage } from '#contract/clips.ts';
import type { PaintedStyles, PaintObject } from '#contract/paint-object.ts';

// Runs in the page that is taken.

export interface CapturedPage extends Pick<ClippedPage, 'pagedata'> {
  readonly paint: readonly PaintObject[];
  readonly width: number;
  readonly height: number;
}

/** How long pictures may still take that load when one scrolls to them, in milliseconds. */
const patience = 4000;
/** In bytes: of one picture that goes along, and of all, each as often as it shows. */
const largest = { one: 5 * 2 ** 20, all: 30 * 2 ** 20 };

Object.assign(globalThis, { capturePage, showPart, showAsBefore });

async function capturePage(): Promise<CapturedPage> {
  const { scrollX, scrollY } = window;
  const lazy = [...document.images].filter((image) => image.loading === 'lazy' && !image.complete);
  for (const image of lazy) image.loading = 'eager';
  await Promise.race([
    Promise.all([document.fonts.ready, ...lazy.map((image) => image.decode().catch(() => {}))]),
    new Promise((resolve) => setTimeout(resolve, patience)),
  ]);
  // Places are seen from the corner of the page, and what sticks to the window stands there first.
  window.scrollTo({ left: 0, top: 0, behavior: 'instant' });
  try {
    const { scrollWidth: width, scrollHeight: height } = document.documentElement;
    return { paint: await withPictures(measureElements(document)), pagedata: readableMarkup(), width, height };
  } finally {
    window.scrollTo({ left: scrollX, top: scrollY, behavior: 'instant' });
  }
}

/** What is seen of a page in its window. */
export interface ShownPart {
  readonly top: number;
  readonly width: number;
  readonly height: number;
  readonly windowWidth: number;
}

let before: { readonly scroll: ScrollToOptions; readonly kept: readonly HTMLElement[] } | undefined;

/** Scrolls to a part of the page, for its picture. What stays in the window all the time shows only in the first one. */
async function showPart(top: number): Promise<ShownPart> {
  const staysInView = (element: Element) => /fixed|sticky/.test(getComputedStyle(element).position);
  before ??= {
    scroll: { left: scrollX, top: scrollY, behavior: 'instant' },
    kept: [...document.body.querySelectorAll<HTMLElement>('*')].filter(staysInView),
  };
  for (const element of before.kept) element.style.setProperty('opacity', top > 0 ? '0' : '', 'important');
  window.scrollTo({ left: 0, top, behavior: 'instant' });
  await new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)));
  const { clientWidth: width, clientHeight: height } = document.documentElement;
  return { top: scrollY, width, height, windowWidth: innerWidth };
}

function showAsBefore(): void {
  for (const element of before?.kept ?? []) element.style.removeProperty('opacity');
  window.scrollTo(before?.scroll);
  before = undefined;
}

/** The pictures of this very site go along: others may not reach them, or not without signing in. */
async function withPictures(objects: readonly PaintObject[]): Promise<PaintObject[]> {
  const known = new Map<string, Promise<Blob | undefined>>();
  let room = largest.all;
  const read = async (address: string) => {
    const response = await fetch(address);
    const file = response.ok ? await response.blob() : undefined;
    return file?.type.startsWith('image/') && file.size <= largest.one ? file : undefined;
  };
  const own = async (address = '') => {
    if (!address.startsWith(`${location.origin}/`) && !address.startsWith('blob:')) return undefined;
    if (!known.has(address))
      known.set(
        address,
        read(address).catch(() => undefined),
      );
    const file = await known.get(address);
    if (!file || file.size > room) return undefined;
    room -= file.size;
    return file;
  };
  return Promise.all(
    objects.map(async ({ container, ...object }): Promise<PaintObject> => {
      const { styles } = container;
      const backgroundImage = (styles.backgroundImage ?? []).map(async (ground) => {
        const file = await own(ground.url);
        return file && !isVector(file) ? { ...ground, url: await dataAddress(file) } : ground;
      });
      const { src, originalSrc, ...rest } = object;
      const file = await own(src);
      const picture = file && (isVector(file) ? { svg: await file.text() } : { src: await dataAddress(file) });
      return {
        ...rest,
        ...(picture ?? { ...(src !== undefined && { src }), ...(originalSrc !== undefined && { originalSrc }) }),
        container: { ...container, styles: { ...styles, backgroundImage: await Promise.all(backgroundImage) } as PaintedStyles },
      };
    }),
  );
}

/** Whether a picture is kept as markup, as drawings within the page are. */
const isVector = ({ type }: Blob) => type.includes('svg');

/** What can be read of the page: its main part, without what only works on a site. */
function readableMarkup(): string {
  const main = document.querySelector('main, [role="main"], article') ?? document.body;
  const hidden = new Set([...main.querySelectorAll('*')].flatMap((element, index) => (element.checkVisibility() ? [] : index)));
  const copy = main.cloneNode(true) as Element;
  for (const [index, element] of [...copy.querySelectorAll('*')].entries()) if (hidden.has(index)) element.remove();
  for (const element of copy.querySelectorAll('script, style, link, noscript, template, iframe, svg, canvas, nav, form, button'))
    element.remove();
  for (const link of copy.querySelectorAll('a[href]')) link.setAttribute('href', (link as HTMLAnchorElement).href);
  for (const image of copy.querySelectorAll('img')) image.setAttribute('src', image.src);
  return copy.innerHTML.slice(0, 2_000_000);
}
