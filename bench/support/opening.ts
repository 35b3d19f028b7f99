import { type Benchmark, elapsed } from '../benchmark.ts';
import { openEditor, painted } from './editor.ts';

/** Opening the page with this saved form, against the bare browser inserting the same finished markup in the same place. */
export async function opening(text: string, limit: number): Promise<Benchmark> {
  const editor = await openEditor();
  await editor.show(text);
  // The editor draws what is far from the view only when the user comes near.
  for (const component of editor.page?.childComponents ?? []) component.renderNow();
  const markup = editor.canvas.pages.innerHTML;
  return {
    limit,
    ours: fromEmpty(editor, () => editor.show(text)),
    bare: fromEmpty(editor, () => {
      editor.canvas.pages.innerHTML = markup;
    }),
  };
}

/** Times how long `fill` takes to show on an empty canvas. */
export const fromEmpty = (editor: { clear(): void }, fill: () => unknown) => async () => {
  editor.clear();
  await painted();
  return elapsed(async () => {
    await fill();
    await painted();
  });
};
