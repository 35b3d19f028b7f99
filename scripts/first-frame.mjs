/**
 * Leads pages straight to a full frame: the browser goes on showing the page before until their script runs. In an editor, right before
 * that runs a module with what it would otherwise have to wait for. The fonts of the window and of most boards are there by then, too.
 * @param {string} module the path of its file
 * @param {string[]} editors the names of their HTML files
 * @param {string[]} others those of pages without that module
 * @returns {import('vite').Plugin}
 */
export function firstFrame(module, editors, others) {
  return {
    name: 'first-frame',
    apply: 'build',
    buildStart() {
      this.emitFile({ type: 'chunk', id: module });
    },
    transformIndexHtml: {
      order: 'post',
      handler(html, { bundle = {}, path }) {
        const place = html.lastIndexOf('<script type="module"');
        const entry = html.slice(place).replace('<script', '<script blocking="render"');
        if (others.some((page) => path.endsWith(page))) return html.slice(0, place) + entry;
        const chunks = Object.values(bundle).filter((file) => file.type === 'chunk');
        const own = chunks.find(({ moduleIds }) => moduleIds.includes(module));
        if (!own || !editors.some((page) => path.endsWith(page))) return html;
        const needed = chunks.filter(({ fileName }) => fileName === own.fileName || own.imports.includes(fileName));
        const styles = [...new Set(needed.flatMap(({ viteMetadata }) => [...(viteMetadata?.importedCss ?? [])]))]
          .filter((name) => !html.includes(name))
          .map((name) => `<link rel="stylesheet" crossorigin href="./${name}">`);
        const fonts = Object.keys(bundle).filter((name) =>
          /\/(inter-latin-opsz|source-sans-pro-latin-400)-normal-[\w-]+\.woff2$/.test(name),
        );
        styles.push(...fonts.map((name) => `<link rel="preload" as="font" type="font/woff2" crossorigin href="./${name}">`));
        const first = `<script type="module" crossorigin src="./${own.fileName}"></script>`;
        return html.slice(0, place) + first + entry.replace('</head>', () => `${styles.join('')}</head>`);
      },
    },
  };
}
