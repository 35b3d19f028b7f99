import { measureElements } from '#common/measure-elements.ts';

// Nobody sees this window. The main process has it measure a page that somebody else wrote.

/** Pictures and fonts that take longer are left out. */
const patience = 8000;

Object.assign(globalThis, { measureHTML });

export async function measureHTML(html: string, width: number): Promise<string> {
  const frame = document.createElement('iframe');
  // Its scripts do not run, and it cannot leave.
  frame.setAttribute('sandbox', 'allow-same-origin');
  // Its pictures come without what the user is signed in to.
  frame.toggleAttribute('credentialless', true);
  Object.assign(frame.style, { position: 'fixed', inset: '0 auto auto 0', border: '0', width: `${width}px`, height: '800px' });
  const loaded = new Promise((resolve) => frame.addEventListener('load', resolve, { once: true }));
  frame.srcdoc = html;
  document.body.replaceChildren(frame);
  await Promise.race([loaded, wait()]);
  const page = frame.contentDocument;
  if (!page) throw new Error('This page cannot be measured');
  frame.style.height = `${page.documentElement.scrollHeight}px`;
  await Promise.race([page.fonts.ready, wait()]);
  const measured = JSON.stringify(measureElements(page));
  frame.remove();
  return measured;
}

const wait = () => new Promise((resolve) => setTimeout(resolve, patience));
