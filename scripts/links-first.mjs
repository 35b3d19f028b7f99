/**
 * Keeps the style sheets that a page links itself before those of its scripts, which build on them. The bundler lists them as its files
 * happen to need each other.
 * @returns {import('vite').Plugin}
 */
export function linksFirst() {
  return {
    name: 'links-first',
    apply: 'build',
    transformIndexHtml: {
      order: 'post',
      handler(html, { chunk }) {
        const isOwn = (/** @type {string} */ link) => [...(chunk?.viteMetadata?.importedCss ?? [])].some((name) => link.includes(name));
        const links = html.match(/\s*<link rel="stylesheet"[^>]*>/g) ?? [];
        const ordered = [...links.filter(isOwn), ...links.filter((link) => !isOwn(link))].join('');
        const [first = ''] = links;
        const place = html.indexOf(first);
        const rest = links.reduce((left, link) => left.replace(link, ''), html);
        return rest.slice(0, place) + ordered + rest.slice(place);
      },
    },
  };
}
