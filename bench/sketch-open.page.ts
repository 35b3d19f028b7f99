/*
 * Draws one list of shapes in two ways. Each is first made as an editor component and kept as its
 * saved form; these forms are joined into the page that `ours` opens, while `drawBare` hands the
 * same places, seeds and fills straight to rough.js.
 */
import rough from 'roughjs';
import { amount, type Benchmark } from './benchmark.ts';
import { openEditor } from './support/editor.ts';
import { fromEmpty } from './support/opening.ts';

const fillStyles = ['solid', 'hachure', 'zigzag', 'cross-hatch'];
const [width, height] = [120, 60];
/**
 * Twenty to a row: shape 21 lies at x 140, y 80. Seeds start at 1, since rough.js takes 0 as no
 * seed and would draw at random.
 */
const shapes = Array.from({ length: amount(1000, 20) }, (_, index) => ({
  x: (index % 20) * 140,
  y: Math.floor(index / 20) * 80,
  isRound: index % 3 === 0,
  options: { seed: index + 1, fillStyle: fillStyles[index % 4] as string, fill: '#AEB6B2' },
}));

const editor = await openEditor();
await editor.show('<component type="Page" w="0" h="0"><settings></settings><children></children></component>');
const components: string[] = [];
for (const { x, y, isRound, options } of shapes) {
  const twin = await editor.newComponent(isRound ? 'QZ_SketchEllipse' : 'QZ_SketchRectangle');
  Object.assign(twin ?? {}, { x, y, width, height, seed: options.seed, fillType: options.fillStyle, fillColor: options.fill });
  components.push(twin?.e2xml.formXML() ?? '');
}
const text = `<component type="Page" w="0" h="0"><settings></settings><children>${components.join('')}</children></component>`;

function drawBare(): void {
  editor.canvas.pages.innerHTML = '<svg width="2800" height="4000"></svg>';
  const sheet = editor.canvas.pages.firstElementChild as SVGSVGElement;
  const pen = rough.svg(sheet);
  for (const { x, y, isRound, options } of shapes) {
    // rough.js places an ellipse by its centre but a rectangle by its corner, so a round shape at
    // x 140 is drawn around 200.
    sheet.append(
      isRound ? pen.ellipse(x + width / 2, y + height / 2, width, height, options) : pen.rectangle(x, y, width, height, options),
    );
  }
}

/** Opening a page of 1,000 hand-drawn shapes, against the bare library drawing the same ones in the same place. */
export default { limit: 0.75, ours: fromEmpty(editor, () => editor.show(text)), bare: fromEmpty(editor, drawBare) } satisfies Benchmark;
