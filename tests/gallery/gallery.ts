import { html, nothing, render, type TemplateResult } from 'lit';

/** What a file of `sections/` exports: its samples lie in `<section>` columns, each under a `qz-heading`. */
interface Section {
  readonly title: string;
  /** `refill` shows changed values, as an editor fills its panel again. */
  readonly template: (refill: () => void) => TemplateResult;
}

const files = import.meta.glob<Section>('./sections/*.ts');
const names = Object.keys(files).map((path) => path.slice('./sections/'.length, -'.ts'.length));

/** `gallery.html?theme=dark#fields` shows one section in one theme. */
async function show(): Promise<void> {
  const name = location.hash.slice(1) || names[0];
  const theme = new URLSearchParams(location.search).get('theme');
  if (theme) document.body.dataset.theme = theme;
  const section = await files[`./sections/${name}.ts`]?.();
  const link = (other: string) =>
    html`<a class="qz-row" href="#${other}" aria-current=${other === name ? 'page' : nothing}>${other.replaceAll('-', ' ')}</a>`;
  const themes = ['light', 'dark'].map((other) => html`<a class="qz-btn is-plain" href="?theme=${other}#${name}">${other}</a>`);
  const main = document.createElement('main');
  main.className = 'qz-well';
  render(
    html`
      <header class="qz-bar"><h1 class="qz-heading qz-grow">${section?.title}</h1>${themes}</header>
      <nav class="qz-side"><div class="qz-list">${names.map(link)}</div></nav>
      ${main}
    `,
    document.body,
  );
  const refill = () => render(html`<div class="qz-scroll qz-parts">${section?.template(refill)}</div>`, main);
  refill();
}

window.addEventListener('hashchange', () => location.reload());
await show();
