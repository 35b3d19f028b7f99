import { raiseSubmits } from './forms.ts';
import { artifactRuntime } from './runtime.ts';

/** The library for drawing in space, at the application's own host. */
export const threeFiles: readonly string[] = ['three.module.min.js', 'three.core.min.js'];

/** The hosts from which an application may load libraries: nobody reads there what was asked. */
export const libraryHosts: readonly string[] = ['https://cdn.jsdelivr.net', 'https://cdnjs.cloudflare.com', 'https://unpkg.com'];

/** The styles of the fonts that are named in its address. */
export const fontStyles = 'fonts.css';

/**
 * The page around an application, by its name beside it. A frame may lead itself to any address that the page around it allows, and this one
 * allows the host of the application alone: what people share would leave in such an address. It says when another page has come into it.
 */
export const aroundFile = 'around.html';
export const aroundPage = `<!doctype html><meta charset="utf-8"><meta name="referrer" content="no-referrer"><title>Artifact</title>
<style>iframe { position: fixed; inset: 0; width: 100%; height: 100%; border: 0 }</style><iframe title="Artifact"></iframe><script>
const frame = document.querySelector('iframe');
frame.src = './index.html' + location.search;
const tell = () => parent.postMessage('loaded', '*');
addEventListener('load', () => frame.addEventListener('load', tell));
</script>`;

/** Styles for printing: in a PDF the browser leaves out the colours of a frame, and always its background, so an element draws that. */
export const printedStyles = `<style>:where(html) { print-color-adjust: exact }
@media print { :where(html, body)::before { content: ''; position: fixed; inset: 0; z-index: -1; background: inherit } }</style>`;

/** A field as wide as its page would stand out of it by its own edges. Whatever the application says of it counts more. */
const fieldStyle = '<style>:where(input, textarea) { box-sizing: border-box; max-width: 100% }</style>';

/** Puts what every application has in front of the page that the model has written. */
export function withArtifactRuntime(page: string, { uses3d }: { readonly uses3d: boolean }, families: readonly string[] = []): string {
  const named = new URLSearchParams(families.map((family) => ['family', family]));
  const fonts = families.length > 0 ? `<link rel="stylesheet" href="./${fontStyles}?${named}">` : '';
  const imports = uses3d ? `<script type="importmap">{"imports":{"three":"./${threeFiles[0]}"}}</script>` : '';
  const front = `<meta charset="utf-8">${imports}<script>(${artifactRuntime})();(${raiseSubmits})()</script>${printedStyles}${fieldStyle}${fonts}`;
  const [head] = /<head\b[^>]*>/i.exec(page) ?? [];
  if (head) return page.replace(head, () => head + front);
  const [start] = /^\s*(?:<!doctype[^>]*>)?\s*(?:<html\b[^>]*>)?/i.exec(page) ?? [''];
  return `${start || '<!doctype html>'}${front}${page.slice(start.length)}`;
}
