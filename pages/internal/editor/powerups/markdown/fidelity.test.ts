/*
 * Checks that editing in the written view leaves the rest of a markdown text alone. Random
 * documents are opened and compared letter by letter, then one word is typed into each, and an
 * independent renderer, cmark-gfm, judges whether anything but that word has changed. A second
 * test does the same by hand for notes that stand above the text.
 */
import { TextSelection } from '@tiptap/pm/state';
import { expect, test, vi } from 'vitest';
import { commands } from 'vitest/browser';
import { randomNumbers } from '#editor/testing/random-edits.ts';
import { WrittenView } from './WrittenView.ts';

/** What an independent program makes of it. */
async function render(markdown: string): Promise<string> {
  // This gives `-e table -e strikethrough -e tasklist`, since each extension needs a flag of its
  // own.
  const options = ['table', 'strikethrough', 'tasklist'].flatMap((name) => ['-e', name]);
  // `btoa` throws on characters above 255, so the text is first turned into its UTF-8 bytes.
  const text = btoa(String.fromCharCode(...new TextEncoder().encode(markdown)));
  const html = await commands.filter('cmark-gfm', options, text);
  // A break within a line of text, and loose lists, look alike here.
  return atob(html)
    .replace(/<\/?p>/g, ' ')
    .replace(/\s*(<[^>]+>)\s*/g, '$1')
    .replace(/\s+/g, ' ')
    .trim();
}

/**
 * The words and blocks mix real markup with lookalikes, such as `snake_case_name`, `2 * 3` and
 * `#hash`, because these are where writing a text back may add or lose a sign.
 */
function randomDocument({ next, pick }: ReturnType<typeof randomNumbers>): string {
  const word = () =>
    pick([
      'one',
      'snake_case_name',
      '2 * 3',
      '*so*',
      '__both__',
      '`a*b`',
      '[a link](https://example.com/a_b)',
      '~~old~~',
      'a\\_b',
      '**bold *within***',
      'AT&T',
      '1 < 2',
      '[not a link]',
      '#hash',
      'end.',
    ]) as string;
  const line = () => Array.from({ length: 1 + next(6) }, word).join(' ');
  // The choices are functions, so only the chosen block draws its words from the random numbers.
  const block = (): string =>
    (
      pick([
        () => `${'#'.repeat(1 + next(6))} ${line()}`,
        () => `${line()}\n${pick(['===', '---'])}`,
        () => `${line()}\n${line()}`,
        () => `${line()}  \n${line()}`,
        () => Array.from({ length: 1 + next(4) }, () => `* ${line()}`).join('\n'),
        () => Array.from({ length: 1 + next(4) }, (_, index) => `${index + 3}) ${line()}`).join('\n'),
        () => `- ${line()}\n\n  ${line()}\n    - ${line()}\n- [x] ${line()}`,
        () => `> ${line()}\n>\n> - ${line()}`,
        () => `~~~ts\nconst a_b = '*';\n\n  # no heading\n~~~`,
        () => `    indented *code*`,
        () => '***',
        () => `| ${word()} | b |\n| :-- | --: |\n| ${line()} | 2 |`,
        () => `<!-- a note -->`,
        () => `[ref]: https://example.com "Title"`,
        () => `See [this][ref] and ![a picture](a.png "Title").`,
      ]) as () => string
    )();
  return `${Array.from({ length: 2 + next(7) }, block).join('\n\n')}\n`;
}

test('a word typed into random markdown changes nothing else, as another program reads it', async () => {
  vi.stubGlobal('qz_main', {});
  // The seed is 7 unless `VITE_SEED` gives another number, so a failure can be repeated with the
  // same documents.
  const numbers = randomNumbers(Number(import.meta.env.VITE_SEED) || 7);
  for (let round = 0; round < 60; round++) {
    const text = randomDocument(numbers);
    const nothing = () => undefined;
    const view = new WrittenView(text, { noteWritten: nothing, noteSelection: nothing, takeFiles: nothing, addMedia: nothing });
    // Before any edit the text must come back exactly, not just with the same meaning.
    expect(view.read()).toBe(text);
    const { state } = view.editor;
    // Places at the start of each text block that begins with text. Code is left out, and `pos +
    // 1` steps from before the block to inside it.
    const places: number[] = [];
    state.doc.descendants((node, pos) => {
      if (node.isTextblock && node.type.name !== 'codeBlock' && node.firstChild?.isText) places.push(pos + 1);
    });
    // A document may hold no such place, for instance one of only rules and code; its round ends
    // after the first check.
    const place = numbers.pick(places);
    if (place !== undefined) {
      view.editor.view.dispatch(state.tr.setSelection(TextSelection.create(state.doc, place)).insertText('Typed '));
      const written = view.read();
      const rendered = await render(written);
      // The renderings are compared rather than the sources, so a sign may be escaped anew as long
      // as it reads the same. Only the first `Typed ` is removed, so a word that showed up twice
      // would fail.
      expect(rendered.replace(/Typed /, ''), `${text}\n→\n${written}`).toBe(await render(text));
    }
    view.destroy();
  }
});

test('what a program noted above the text stands nowhere in it, and stays', () => {
  const text = '---\ntitle: Plan\ntags:\n  - spring\n---\n# Plan\n\nWe begin.\n';
  const nothing = () => undefined;
  const view = new WrittenView(text, { noteWritten: nothing, noteSelection: nothing, takeFiles: nothing, addMedia: nothing });
  const { state } = view.editor;
  // One place before the end of the document lies inside its last paragraph, behind `begin.`.
  view.editor.view.dispatch(state.tr.insertText(' Soon.', state.doc.content.size - 1));
  // The title and tags must not appear among the editable text, yet the next check finds them
  // unchanged in what is read.
  expect(view.editor.getText({ blockSeparator: '\n' }).trim()).toBe('Plan\nWe begin. Soon.');
  expect(view.read()).toBe(text.replace('begin.', 'begin. Soon.'));
  view.destroy();
});
