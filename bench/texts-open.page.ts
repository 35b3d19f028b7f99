/*
 * Opens a page of markdown and code in the editor, and has the bare side turn the same texts into
 * markup with the parser and the highlighter alone. The texts are built once on loading, outside
 * the measured time. Both sides go through `fromEmpty`, which clears the canvas before the clock
 * starts.
 */
import { javascript } from '@codemirror/lang-javascript';
import { classHighlighter, highlightCode } from '@lezer/highlight';
import { marked } from 'marked';
import { encodeDocument } from '#contract/powerups/document.ts';
import { amount, type Benchmark } from './benchmark.ts';
import { openEditor } from './support/editor.ts';
import { fromEmpty } from './support/opening.ts';

/**
 * This text goes into the saved form unescaped, so it has to stay free of `<` and `&`.
 */
const section = (index: number) => `## Part ${index}

Some **bold** words, *others* and a [link](https://example.com) in one line of text that is long enough to be broken.

- One item
- Another one
  - Within it

| Name | Weight |
| --- | ---: |
| Apple | 120 |

`;
const markdown = Array.from({ length: 8 }, (_, index) => section(index)).join('');
const code = Array.from(
  { length: 12 },
  (_, index) => `/** Adds ${index}. */
export function add${index}(numbers, { start = ${index} } = {}) {
  const sum = numbers.reduce((one, other) => one + other, start);
  return sum > 10 ? "much" : \`only \${sum}\`;
}
`,
).join('\n');

const encoded = encodeDocument({ blocks: [{ type: 'codemirror', content: code }], title: 'Code' });
/**
 * Ten to a row: text 23 stands at x 1800, y 4800.
 */
const place = (index: number) => ({ x: (index % 10) * 600, y: Math.floor(index / 10) * 2400 });
const count = amount(50, 2);
const texts = Array.from({ length: count }, (_, index) => {
  const { x, y } = place(index);
  // Odd numbers are code and even ones markdown. The bare side chooses by the same parity, so both
  // have to change together.
  const [type, name, data] = index % 2 ? ['QZ_CodeBlock_ID', 'doctext', encoded] : ['QZ_Markdown2_ID', 'markdowntext', markdown];
  return `<component type="${type}" eid="c${index}" cid="c${index}" x="${x}" y="${y}" w="560" h="2000"><settings><property name="${name}" type="String">${data}</property></settings></component>`;
});
const page = `<component type="Page" w="0" h="0"><settings></settings><children>${texts.join('')}</children></component>`;

const editor = await openEditor();
editor.SCALE = 0.1;

async function open(): Promise<void> {
  await editor.show(page);
  await editor.whenLoaded(60_000);
  const shown = editor.canvas.pages.querySelectorAll('.written-text h2, .code-line .tok-keyword').length;
  // A lower bound: 8 headings for each markdown text and one keyword for each of the 12 functions
  // in a block of code, so 500 for 50 texts.
  if (shown < (count / 2) * (8 + 12)) throw new Error(`Only ${shown} parts are drawn`);
}

const { parser } = javascript().language;

function highlight(): string {
  let html = '';
  const put = (text: string, classes: string) => {
    // The ampersand comes first: in the other order, the `&` of a fresh `&lt;` would be escaped
    // again.
    const letters = text.replaceAll('&', '&amp;').replaceAll('<', '&lt;');
    html += classes ? `<span class="${classes}">${letters}</span>` : letters;
  };
  // The highlighter reports line breaks apart from the text, so the last callback has to put them
  // back.
  highlightCode(code, parser.parse(code), classHighlighter, put, () => put('\n', ''));
  return `<pre>${html}</pre>`;
}

// One opening outside the measurement: what happens only the first time doesn't count, and a page
// that stays incomplete stops the benchmark here.
await open();

/** Opening a page of 25 markdown documents and 25 blocks of code until all are drawn, against the bare parser and highlighter. */
export default {
  limit: 2,
  ours: fromEmpty(editor, open),
  bare: fromEmpty(editor, () => {
    const draw = (index: number) => {
      const { x, y } = place(index);
      const html = index % 2 ? highlight() : marked.parse(markdown, { async: false });
      return `<div class="written-text" style="position: absolute; left: ${x}px; top: ${y}px; width: 560px">${html}</div>`;
    };
    editor.canvas.pages.innerHTML = texts.map((_, index) => draw(index)).join('');
  }),
} satisfies Benchmark;
