/*
 * Loads every component kind that the glob finds, creates one of each, scales it and shows it
 * under the folder it comes from. The work is done at the top level with await, so importers wait
 * for it, and one kind that fails to load fails the module.
 */
import { html } from 'lit';
import { loadKind } from '#editor/components/base/kinds.ts';
import type { QZ_Component } from '#editor/model/QZ_Component.ts';

export const title = 'Kinds of components';

/**
 * Only the keys are used: a glob that is not eager yields paths with loader functions, and calling
 * none of them imports nothing here.
 */
const paths = Object.keys(
  import.meta.glob(['/pages/internal/editor/{components,powerups}/*/**/QZ_*.ts', '!**/{base,settingparts}/**', '!**/*.test.ts']),
);
const families = new Map<string, QZ_Component[]>();
/** `gallery.html?scale=0.2#kinds` gives every component a box of that share of its first size. */
const scale = Number(new URLSearchParams(location.search).get('scale') ?? 1);

// Set before the first kind is loaded, so code that reads this global while loading or
// constructing finds an object.
Object.assign(globalThis, { qz_main: {} });
/**
 * Cuts the folder and the ending off: a path that ends in "/QZ_Name.ts" is loaded as "QZ_Name".
 */
const kinds = await Promise.all(paths.map((path) => loadKind(path.slice(path.lastIndexOf('/') + 1, -'.ts'.length))));
for (const [index, { Component }] of kinds.entries()) {
  // The path begins with a slash, so part 0 is empty, part 4 is "components" or "powerups" and
  // part 5 is the folder below it. Folders of the same name in both share one family.
  const family = paths[index]?.split('/')[5] as string;
  const component = Object.assign(new Component(), { x: 0, y: 0 });
  component.esize = { width: component.esize.width * scale, height: component.esize.height * scale };
  families.set(family, [...(families.get(family) ?? []), component]);
}

export const template = () =>
  html`${Array.from(
    families,
    ([family, components]) => html`<section class="gallery-family">
      <h2 class="qz-heading">${family}</h2>
      <div data-theme="light">${components.map(sample)}</div>
    </section>`,
  )}`;

function sample({ NAME, width, height, element }: QZ_Component) {
  // Shrinks large components and never enlarges small ones. At scale 1 a width of 800 gives 400 /
  // 800 = 0.5, while a longest side of 200 would give 2 and is held at 1.
  return html`<figure>
    <figcaption>${NAME}</figcaption>
    <div style="width: ${width}px; height: ${height}px; zoom: ${Math.min(1, (400 * scale) / Math.max(width, height))}">${element}</div>
  </figure>`;
}
