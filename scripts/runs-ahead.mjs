/**
 * Gives a module of the pages a file of its own, which runs before all others of a page that needs it: while those load, what it has
 * asked for is on its way.
 * @param {string} module the path of its file
 * @returns {import('vite').Plugin}
 */
export function runsAhead(module) {
  return {
    name: 'runs-ahead',
    apply: 'build',
    buildStart() {
      this.emitFile({ type: 'chunk', id: module });
    },
    transformIndexHtml: {
      order: 'post',
      handler(html, { bundle = {} }) {
        const file = Object.values(bundle).find((file) => file.type === 'chunk' && file.moduleIds.includes(module));
        const [tag = ''] = html.match(new RegExp(`<script [^>]*/${file?.fileName}"></script>`)) ?? [];
        // Otherwise it waits for its turn, which comes after the style sheets and the large files.
        const first = tag.replace('<script ', '<script async ');
        return html.replace(tag, '').replace('<script type="module"', () => `${first}<script type="module"`);
      },
    },
  };
}
