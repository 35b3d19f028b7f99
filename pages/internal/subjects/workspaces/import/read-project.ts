/*
 * Turns the files of an unpacked project into one description for the import, plus the bytes of
 * its images. Each file is fetched from the given address, one after the other, and an absent text
 * file mostly counts as empty. Pages and trash are read first because the revisions are looked up
 * by their ids. The XML lists are read through `entriesOf`, and what they name is checked before
 * it becomes part of a path.
 */
import { isLibraryID } from '#common/media/picture-address.ts';
import { decompressedText } from '#common/utils/compressed.ts';
import { htmlUnescape } from '#common/utils/escaping.ts';
import type { UnpackedProject } from '#contract/main/files.ts';
import type { ImportedProject } from '#contract/project-import.ts';
import { isFileName, storedDate } from '../../files/ProjectListFile.ts';

/** Reads an unpacked project file, with the bytes of its `files` in their order. */
export async function readProject({ address, names }: UnpackedProject): Promise<{ content: ImportedProject; blobs: Blob[] }> {
  const present = new Set(names);
  const read = async (name: string) => {
    // Each part of the path is encoded by itself, so the slashes between folders remain.
    const response = await fetch(address + name.split('/').map(encodeURIComponent).join('/'), { cache: 'no-store' });
    if (!response.ok) throw new Error(`${name} could not be read.`);
    return response;
  };
  const text = async (name: string) => (present.has(name) ? (await read(name)).text() : '');
  const listing = async (name: string, element: string) => entriesOf(await text(name), element);

  const data = await text('project.xml');
  const pageNames = new Map(entriesOf(data, 'page').map((page) => [page('eid'), page('pagename')]));
  // Pages with a file but no entry in the project come last, with an empty name. Listed b, a and
  // files a, b, c give b, a, c; a listed page without a file drops out.
  const saved = names.flatMap((name) => /^pages\/([\w-]+)\.xml$/.exec(name)?.[1] ?? []);
  // In the order of the project: its picture is that of its first page.
  const eids = [...new Set([...pageNames.keys(), ...saved])].filter((eid) => present.has(`pages/${eid}.xml`));
  const pages = await inTurn(eids, async (eid) => ({ eid, name: pageNames.get(eid) ?? '', data: await text(`pages/${eid}.xml`) }));

  const trashed = (await listing('trash.xml', 'page')).filter((page) => isFileName(page('eid')));
  const trash = await inTurn(trashed, async (page) => {
    return { eid: page('eid'), name: htmlUnescape(page('name')), data: await text(`trash/${page('eid')}.xml`) };
  });

  // Gives one array for each page, trashed ones included; they are joined into one list at the
  // end.
  const revisions = await inTurn([...pages, ...trash], async ({ eid: pageid }) => {
    const fileOf = (id: string) => `revisions/${pageid}/${id}.xml`;
    const listed = await listing(fileOf('revisions'), 'revision');
    return inTurn(
      listed.filter((entry) => isFileName(entry('id')) && present.has(fileOf(entry('id')))),
      async (entry) => ({
        id: entry('id'),
        pageid,
        note: htmlUnescape(entry('note')),
        auto: entry('auto') === 'true',
        createDate: storedDate(entry('createDate')).getTime(),
        data: await text(fileOf(entry('id'))),
      }),
    );
  });

  // Never negative and never NaN: "12.7" gives 12, while "-5" and "" give 0.
  const size = (given: string) => Math.max(Number.parseInt(given, 10) || 0, 0);
  const images = (await listing('images.xml', 'file'))
    .map((file) => ({
      id: file('id'),
      name: htmlUnescape(file('name')),
      width: size(file('w')),
      height: size(file('h')),
      type: file('type'),
    }))
    .filter(({ id }) => isLibraryID(id) && present.has(`images/${id}`));
  // Takes thumbnails as well as the images themselves, also those that images.xml does not list.
  const fileNames = names.filter((name) => name.startsWith('images/') && isLibraryID(name.replace(/^images\/(thumbnails\/)?/, '')));
  const blobs = await inTurn(fileNames, async (name) => (await read(name)).blob());
  // Names, sizes and blobs must keep the same order, as the bytes are later sent joined together,
  // with only this list to tell them apart.
  const files = fileNames.map((name, index) => ({ name, size: blobs[index]?.size ?? 0 }));

  const palette = parse(await text('category.xml')).body.textContent.trim();
  const [category = ''] = palette.split('--||--');
  // "a--||--b" gives the category "a" and the whole text as order; a lone "a" leaves the order
  // empty.
  const packOrder = palette === category ? '' : palette;
  const document = await decompressedText(JSON.parse((await text('docs/main.json')) || '{}') ?? {});
  const symbols = JSON.parse((await text('symbols.json')) || '[]');
  return { content: { data, category, packOrder, pages, trash, revisions: revisions.flat(), document, symbols, images, files }, blobs };
}

/**
 * Reading as HTML does not fail on malformed text, and empty text simply has no entries. Names of
 * tags and attributes match whatever their case, so `createDate` is still found.
 */
const parse = (text: string) => new DOMParser().parseFromString(text, 'text/html');

/** Finds all such elements, and gives for each a reader of its attributes. */
const entriesOf = (text: string, element: string) =>
  Array.from(parse(text).querySelectorAll(element), (found) => (name: string) => found.getAttribute(name) ?? '');

/** Thousands of requests at once would fail. */
async function inTurn<Item, Result>(items: Item[], work: (item: Item) => Promise<Result>): Promise<Result[]> {
  const results: Result[] = [];
  // Results keep the order of the items, and the first failure ends the whole run.
  for (const item of items) results.push(await work(item));
  return results;
}
