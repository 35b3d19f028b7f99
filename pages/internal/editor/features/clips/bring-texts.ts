import { lastingAddress } from '#common/media/picture-address.ts';
import { htmlDecode, htmlEncode } from '#common/utils/escaping.ts';
import type { ThingName } from '#contract/ai/things.ts';
import type { Clip } from '#contract/clips.ts';
import { askFor } from '../../generating/batch/ask-for.ts';
import { loadAITools } from '../../generating/load-ai-tools.ts';
import { bringEach } from './bring-each.ts';
import { ClipPictures } from './ClipPictures.ts';
import { readClippedPage } from './read-clips.ts';
import type { ClipsForPage } from './targets.ts';

/** Brings in pages as documents with their texts. */
export function bringDocuments({ editor, page, clips, source, pictures }: ClipsForPage): Promise<Clip[]> {
  return bringEach(clips, async (clip) => {
    const { pagedata } = await readClippedPage(clip, source);
    if (!linesOf(pagedata)) throw new Error('There is no text on this page.');
    const text = /<h1\b/i.test(pagedata) ? pagedata : `<h1>${htmlEncode(clip.label)}</h1>${pagedata}`;
    const generatedDoc = await withStored(pictures, text);
    const made = await (await loadAITools(editor)).showResults({ aitype: 'gencomp', comp: 'QZ_Document_ID', data: { generatedDoc } }, page);
    return made.length > 0;
  });
}

/** Stores the pictures of a text in the library, as far as they can be had, and answers the text with their new addresses. */
async function withStored(pictures: ClipPictures, markup: string): Promise<string> {
  const parsed = new DOMParser().parseFromString(markup, 'text/html');
  const shown = [...parsed.images].filter((image) => ClipPictures.isForeign(image.getAttribute('src')));
  const stored = await pictures.copy(shown.map((image) => image.getAttribute('src') ?? ''));
  for (const image of shown) {
    const { id } = stored.get(image.getAttribute('src') ?? '') ?? {};
    if (id) image.setAttribute('src', lastingAddress(id));
  }
  return parsed.body.innerHTML;
}

/** The most characters of a text: some pages have no end. */
const longest = 200_000;

/** Brings in what the AI makes of a page, by the words with which it was taken. */
export function bringAnswers({ editor, page, clips, source, prompt }: ClipsForPage, kind: ThingName, brief: string): Promise<Clip[]> {
  return bringEach(clips, async (clip) => {
    const content = linesOf((await readClippedPage(clip, source)).pagedata).slice(0, longest);
    if (!content) throw new Error('There is no text on this page.');
    const envelope = await askFor({ kind, title: clip.label, brief: prompt || brief, content }, editor.lifetime);
    return (await (await loadAITools(editor)).showResults(envelope, page)).length > 0;
  });
}

const linesOf = (markup: string) =>
  htmlDecode(markup.replaceAll(/<(?:br|\/(?:p|div|li|h\d|tr|section))\b[^>]*>/gi, '\n').replaceAll(/<[^>]*>/g, ' '))
    .replaceAll(/[^\S\n]+/g, ' ')
    .replaceAll(/\s*\n\s*/g, '\n')
    .trim();
