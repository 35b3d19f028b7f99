import type { Benchmark } from './benchmark.ts';
import { openEditor, untilPainted } from './support/editor.ts';
import { pageOfKinds } from './support/kinds.ts';

const editor = await openEditor();
await editor.show(pageOfKinds);
const shown = editor.page?.childComponents.data ?? [];
editor.openPanel(shown.slice(0, 1));
const panel = editor.lastSetting?.element as HTMLElement;

const side = document.body.appendChild(Object.assign(document.createElement('aside'), { className: 'qz-side' }));
side.style.cssText = 'position: fixed; top: 0; right: 0; height: 100%';
const plain = Object.assign(document.createElement('div'), { className: 'plain qz-scroll' });
document.head.append(
  Object.assign(document.createElement('style'), {
    textContent: `.plain > section { display: grid; grid-template-columns: 1fr 1fr; gap: 8px; padding: 8px 16px; border-top: 1px solid #ddd }
      .plain h3 { grid-column: 1 / -1; margin: 0; font: 600 12px sans-serif }
      .plain label { display: flex; gap: 6px; align-items: center; height: 28px; padding: 0 8px; border: 1px solid #ccc; border-radius: 5px }
      .plain input { flex: 1; min-width: 0; border: 0; background: none; font: inherit }
      .plain svg { width: 16px; height: 16px; fill: none; stroke: currentColor }`,
  }),
);

/**
 * Filling the properties panel for components that are each of another kind, until it is painted. The bare side writes a plain panel of 42
 * fields with texts and icons, which has a few rules of its own and no framework. That is the same kind of work: what slows the machine slows both
 * alike, and the same code gives 0.76 to 0.84. A fill slowed by 3.6 ms adds 0.25. Only setting the values of plain inputs, as the bare side once
 * did, was so little that the same code gave 2.4 to 3.8.
 */
export default {
  limit: 0.95,
  pairs: 60,
  ours: () => time(panel, (index) => editor.openPanel(shown.slice(index, index + 1))),
  bare: () =>
    time(plain, (index) => {
      plain.innerHTML = Array.from({ length: 7 }, (_, part) => section(index * 7 + part)).join('');
    }),
} satisfies Benchmark;

async function time(element: HTMLElement, fill: (index: number) => void): Promise<number> {
  side.replaceChildren(element);
  await untilPainted(() => {});
  let sum = 0;
  for (const index of shown.keys()) sum += await untilPainted(() => fill(index));
  return sum;
}

function section(number: number): string {
  const icon = '<svg viewBox="0 0 24 24"><path d="M6 9l6 6l6 -6" /></svg>';
  const field = (label: string, index: number) =>
    `<label><span>${label}</span><input type="number" value="${number + index}" />${icon}</label>`;
  return `<section><h3>Part ${number} ${icon}</h3>${['X', 'Y', 'Width', 'Height', 'Radius', 'Gap'].map(field).join('')}</section>`;
}
