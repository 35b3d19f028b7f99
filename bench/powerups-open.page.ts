import type { Benchmark } from './benchmark.ts';
import { openEditor } from './support/editor.ts';
import { fromEmpty } from './support/opening.ts';

const editor = await openEditor();

function pageOf(type: string): string {
  const place = (index: number) => `x="${(index % 7) * 960}" y="${Math.floor(index / 7) * 240}" w="924" h="200"`;
  const components = Array.from(
    { length: 50 },
    (_, index) => `<component type="${type}" eid="c${index}" cid="c${index}" ${place(index)}></component>`,
  );
  return `<component type="Page" w="0" h="0"><settings></settings><children>${components.join('')}</children></component>`;
}

/** Opening a page of 50 power-ups up to its first painted frame, against the same page of rectangles. */
export default {
  limit: 2,
  ours: fromEmpty(editor, () => editor.show(pageOf('QZ_Kanban_ID'))),
  bare: fromEmpty(editor, () => editor.show(pageOf('QZ_Rectangle2'))),
} satisfies Benchmark;
