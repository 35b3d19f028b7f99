import { QZ_EmbedUtils } from '#common/media/QZ_EmbedUtils.ts';
import { QZ_Global } from '#common/QZ_Global.ts';
import { fetchFromService } from '#common/remote.ts';
import { webAddress } from '#common/utils/addresses.ts';
import { clamp } from '#contract/clamp.ts';
import { type EmbeddedHeight, embeddedCodePath } from '#contract/embedded-code.ts';
import type { Formats } from '#contract/powerups/rich-text.ts';

/** Tells that a frame has become as high as its page. */
export const frameSized = 'framesized';

const sandbox = 'allow-scripts allow-same-origin allow-popups allow-presentation allow-forms';

/** What opens in each holder, once it is near the view. */
const waiting = new WeakMap<Element, () => Promise<string>>();
const visibility = new IntersectionObserver(
  (entries) => {
    for (const { isIntersecting, target } of entries) {
      if (!isIntersecting) continue;
      visibility.unobserve(target);
      void open(target as HTMLElement);
    }
  },
  { rootMargin: '400px' },
);

async function open(holder: HTMLElement): Promise<void> {
  // When the service cannot be reached, the name stays.
  const address = await waiting
    .get(holder)?.()
    .catch(() => undefined);
  if (!address || !holder.isConnected) return;
  const frame = Object.assign(document.createElement('iframe'), { src: address, title: holder.textContent, tabIndex: -1 });
  frame.setAttribute('sandbox', sandbox);
  frame.allow = 'autoplay; encrypted-media; fullscreen; picture-in-picture';
  holder.append(frame);
}

/** A card with a name, over which the page opens. On paper and in pictures the card stays. */
function holder(name: string, { width, height }: Formats, address: () => Promise<string>): HTMLElement {
  const element = Object.assign(document.createElement('div'), { className: 'written-frame', textContent: name });
  if (Number(height) > 0) element.style.height = `${clamp(Number(height), 20, 5000)}px`;
  // The card never reaches beyond the text.
  const [, wide, unit] = /^(\d+)(%|px)?$/.exec(String(width)) ?? [];
  if (Number(wide) > 0) element.style.width = `min(100%, ${wide}${unit ?? 'px'})`;
  waiting.set(element, address);
  visibility.observe(element);
  return element;
}

/** HTML that somebody has written: it runs under a host of its own. */
export const codeFrame = (code: string): HTMLElement =>
  holder('HTML block', {}, async () => {
    const headers = { 'Content-Type': 'application/json' };
    const place = new URLSearchParams({ projectId: qz_main.editorController?.projectObj?.id ?? '' });
    const reply = await fetchFromService(`${embeddedCodePath}?${place}`, { method: 'POST', headers, body: JSON.stringify({ code }) });
    return reply.ok ? reply.text() : '';
  });

/**
 * A frame with another web page. Pages of the service or the application itself are left out: they would have the rights of the user there.
 */
export function pageFrame(stored: string, size: Formats): HTMLElement {
  const address = webAddress(stored);
  const type = QZ_EmbedUtils.getEmbedTypeFromURL(stored);
  const player = address && type !== 'unsupported' ? QZ_EmbedUtils.generateEmbedURL(type, address) : address;
  const isOwn = [location.origin, new URL(QZ_Global.serverURL()).origin].includes(address ? new URL(address).origin : '');
  return holder(address ? new URL(address).host : stored, size, async () => (isOwn ? '' : (player ?? '')));
}

addEventListener('message', ({ source, data }: MessageEvent<Partial<EmbeddedHeight> | null>) => {
  const height = Object(data).embeddedHeight;
  if (typeof height !== 'number' || !(height >= 0)) return;
  const frames = document.querySelectorAll<HTMLIFrameElement>('.written-frame > iframe');
  const holder = [...frames].find(({ contentWindow }) => contentWindow === source)?.parentElement;
  if (!holder) return;
  holder.style.height = `${clamp(Math.ceil(height), 20, 5000)}px`;
  holder.dispatchEvent(new Event(frameSized, { bubbles: true }));
});
