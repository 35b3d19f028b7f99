/*
 * Shows a dialog that puts samples of markdown beside their rendering. Each sample goes through
 * `markdownToHTML`, the converter that also renders a document at rest, so the help shows what the
 * writer will get. The samples are exported because the tests type them into the editor.
 */
import { html } from 'lit';
import { unsafeHTML } from 'lit/directives/unsafe-html.js';
import { sanitise } from '#common/utils/sanitise.ts';
import { openDialog } from '#common/widgets/dialog.ts';
import { markdownToHTML } from './to-html.ts';

export const samples = [
  '# Heading 1\n## Heading 2\n### Heading 3',
  '**bold**, *italic*, ~~struck~~ and `code`',
  '- One\n- Two\n  - Within two\n\n1. First\n2. Second',
  '- [x] Done\n- [ ] To do',
  '[A link](https://example.com)',
  '> A quote',
  '```js\nconst answer = 42;\n```',
  'Above\n\n---\n\nBelow',
] as const;

const table = '| Fruit | Weight |\n| --- | ---: |\n| Apple | 120 g |\n| Cherry | 8 g |';

/**
 * Shown only as text, since `address` stands for no file that could be rendered.
 */
const media = '![A picture](address)\n!video[](address)\n!audio[](address)';

/**
 * Lit escapes the text in the `pre`, but `unsafeHTML` puts markup in as it is, which is why
 * `sanitise` has to come before it.
 */
const sample = (text: string) =>
  html`<pre>${text}</pre><div class="written-text" dir="auto">${unsafeHTML(sanitise(markdownToHTML(text)))}</div>`;

/** What one may type, beside what it becomes. Whoever writes a text as it looks puts tables in by the menu of its rows. */
export const openHelp = (isWritten: boolean): Promise<void> =>
  openDialog({
    title: 'Markdown Help',
    width: 800,
    body: () => html`<div class="written-help" data-theme="light">
      ${samples.map(sample)}
      ${isWritten ? html`<pre>/</pre><p>Tables, dividers, pictures and all the rest.</p>` : sample(table)}
      <pre>${media}</pre><p>Pictures, videos and sounds. The library puts them where you write.</p>
    </div>`,
  });
