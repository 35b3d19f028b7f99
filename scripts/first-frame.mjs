/**
 * Leads editor pages straight to a full frame. The browser goes on showing the page before until their script runs, and right before
 * that runs a module with what it would otherwise have to wait for. The fonts of the window and of most boards are there by then, too.
 * @param {string} module the path of its file
 * @param {string[]} pages the names of their HTML files
 * @returns {import('vite').Plugin}
 */
export function firstFrame(module, pages) {
  return {
    name: 'first-frame',
    apply: 'build',
    buildStart() {
      this.emitFile({ type: 'chunk', id: module });
    },
    transformIndexHtml: {
      order: 'post',
      handler(html, { bundle = {}, path }) {
        const chunks = Object.values(bundle).filter((file) => file.type === 'chunk');
        const own = chunks.find(({ moduleIds }) => moduleIds.includes(module));
        if (!own || !pages.some((page) => path.endsWith(page))) return html;
        const needed = chunks.filter(({ fileName }) => fileName === own.fileName || own.imports.includes(fileName));
        const styles = [...new Set(needed.flatMap(({ viteMetadata }) => [...(viteMetadata?.importedCss ?? [])]))]
          .filter((name) => !html.includes(name))
          .map((name) => `<link rel="stylesheet" crossorigin href="./${name}">`);
        const fonts = Object.keys(bundle).filter((name) =>
          /\/(inter-latin-opsz|source-sans-pro-latin-400)-normal-[\w-]+\.woff2$/.test(name),
        );
        styles.push(...fonts.map((name) => `<link rel="preload" as="font" type="font/woff2" crossorigin href="./${name}">`));
        const place = html.lastIndexOf('<script type="module"');
        const first = `<script type="module" crossorigin src="./${own.fileName}"></script>`;
        const entry = html
          .slice(place)
          .replace('<script', '<script blocking="render"')
          .replace('</head>', () => `${styles.join('')}</head>`);
        return html.slice(0, place) + first + entry;
      },
    },
  };
}
