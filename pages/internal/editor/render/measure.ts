import { faceRules, plainFamily } from '#common/fonts/face-rules.ts';
import { loadFonts, shippedFamilies } from '#common/fonts/local-fonts.ts';
import { measureElements } from '#common/measure-elements.ts';

// Nobody sees this window. The main process has it measure a page that somebody else wrote.

/** Pictures and fonts that take longer are left out. */
const patience = 8000;

Object.assign(globalThis, { measureHTML, fetchFonts });

let fonts = '';

/** The fonts that a page names, as boards have them: once it is here, nothing of this machine can be fetched any more. */
export async function fetchFonts(html: string): Promise<void> {
  const { fetchWebFamilies } = await import('#common/fonts/web-fonts.ts');
  const web = await fetchWebFamilies().catch(() => []);
  const named = new Set([...shippedFamilies, ...web.map(({ family }) => family)].filter((family) => html.includes(family)));
  await loadFonts([...named]);
  const faces = [...document.fonts].filter(({ family, status }) => status === 'loaded' && named.has(plainFamily(family)));
  fonts = (await faceRules(faces)).join('');
}

export async function measureHTML(html: string, width: number): Promise<string> {
  const frame = document.createElement('iframe');
  // The sandbox runs no scripts, and lets the page lead nowhere else.
  frame.setAttribute('sandbox', 'allow-same-origin');
  // Pictures are fetched without the user's sign-ins.
  frame.toggleAttribute('credentialless', true);
  Object.assign(frame.style, { position: 'fixed', inset: '0 auto auto 0', border: '0', width: `${width}px`, height: '800px' });
  const loaded = new Promise((resolve) => frame.addEventListener('load', resolve, { once: true }));
  frame.srcdoc = html;
  document.body.replaceChildren(frame);
  await Promise.race([loaded, wait()]);
  const page = frame.contentDocument;
  if (!page) throw new Error('This page cannot be measured');
  // The rules come first, so that the page's own font faces win.
  page.head.prepend(Object.assign(page.createElement('style'), { textContent: fonts }));
  frame.style.height = `${page.documentElement.scrollHeight}px`;
  await Promise.race([page.fonts.ready, wait()]);
  const measured = JSON.stringify(measureElements(page));
  frame.remove();
  return measured;
}

const wait = () => new Promise((resolve) => setTimeout(resolve, patience));
