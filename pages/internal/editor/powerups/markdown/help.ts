import { html } from 'lit';
import { unsafeHTML } from 'lit/directives/unsafe-html.js';
import { sanitise } from '#common/utils/sanitise.ts';
import { openDialog } from '#common/widgets/dialog.ts';
import { markdownToHTML } from './to-html.ts';

const samples = [
  '# Heading 1\n## Heading 2\n### Heading 3',
  '**bold**, *italic*, ~~struck~~ and `code`',
  '- One\n- Two\n  - Within two\n\n1. First\n2. Second',
  '- [x] Done\n- [ ] To do',
  '[A link](https://example.com)',
  '> A quote',
  '```js\nconst answer = 42;\n```',
  '| Fruit | Weight |\n| --- | ---: |\n| Apple | 120 g |\n| Cherry | 8 g |',
  'Above\n\n---\n\nBelow',
];

const media = '![A picture](address)\n!video[](address)\n!audio[](address)';

/** What one may type, beside what it becomes. */
export const openHelp = (): Promise<void> =>
  openDialog({
    title: 'Markdown Help',
    width: 800,
    body: () => html`<div class="written-help" data-theme="light">
      ${samples.map((text) => html`<pre>${text}</pre><div class="written-text">${unsafeHTML(sanitise(markdownToHTML(text)))}</div>`)}
      <pre>${media}</pre><p>Pictures, videos and sounds. The library puts them where you write.</p>
    </div>`,
  });
