import { createHash } from 'node:crypto';
import { createWriteStream } from 'node:fs';
import { rm, stat } from 'node:fs/promises';
import { basename } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { setImmediate as letOthersIn } from 'node:timers/promises';
import { Zip, ZipDeflate, ZipPassThrough } from 'fflate';
import { type ArtworkKind, artworkFolders } from '#contract/artwork.ts';
import { htmlEncode } from '#contract/markup.ts';
import type { FileSymbol } from '#contract/project-import.ts';
import { withoutEnding } from '#contract/records/ImageRecord.ts';
import type { PageRecord } from '#contract/records/PageRecord.ts';
import { type MediaType, recordingFileOf } from '#contract/records/PinEntry.ts';
import type { OpenProjectRecord, ProjectRecord } from '#contract/records/ProjectRecord.ts';
import { Beside } from '../../base/Beside.ts';
import type { Service } from '../../Service.ts';
import { projectFolder, type ReceivedFile, type StoredFile } from '../../store/Files.ts';
import type { StoredText } from '../../store/searched.ts';
import { drawArtwork } from '../artwork/index.ts';
import { listLibrary } from '../pictures/library.ts';
import { projectForVisitors } from '../pins/for-visitors.ts';
import { eachForVisitors } from '../pins/show-to-visitors.ts';
import { bytesOf } from '../projects/packed-page.ts';
import { unpacked } from '../projects/with-text.ts';

/** In bytes: what is compressed at once. */
const step = 2 ** 18;

/** An entry of the project's folder, with its name: a text, which may be packed, or a file that never changes. */
type Entry = readonly [name: string, content: string | PackedPage | StoredFile];

type PackedPage = { readonly compressedData: string };

const isText = (content: Entry[1]): content is string | PackedPage => typeof content === 'string' || 'compressedData' in content;

/**
 * The saved project as the archive that a local project file is. Of the comments it holds those that are pins of a board, and it holds no
 * revisions or deleted pages; a visitor gets what the link shows.
 */
export async function collectProject(
  service: Service,
  project: ProjectRecord,
  visit?: { readonly enableDocs: boolean; readonly enableComments: boolean },
): Promise<Entry[]> {
  const stored = service.pages.list(project);
  const pages = await Promise.all(stored.map((page) => (visit ? unpacked(page) : withWhatItNames(service, project, page))));
  const all = service.database.all<FileSymbol>(
    'SELECT id, name, data, thumbnail FROM savedComponents WHERE projectid = ? ORDER BY sort, rowid',
    project.id,
  );
  const shown = visit ? await eachForVisitors(service, visit, pages) : pages;
  const symbols = visit ? await eachForVisitors(service, visit, namedIn(pages, all)) : all;
  const opened = service.projects.open(project);
  const data = visit ? projectForVisitors(opened.data) : opened.data;
  const document = !visit || visit.enableDocs ? documentOf(service, project) : undefined;
  // A long page has its text packed as it is stored.
  const isTaken = visit ? await libraryIn(service, project, [{ data }, ...stored, ...symbols, { data: '', ...document }]) : () => true;
  return [
    ...texts(service, { ...opened, data }, isTaken),
    ...shown.map(({ eid, data, compressedData }): Entry => [`pages/${eid}.xml`, compressedData ? { compressedData } : data]),
    ...(symbols.length > 0 ? [['symbols.json', JSON.stringify(symbols)] as const] : []),
    ...(document ? [['docs/main.json', JSON.stringify({ id: project.id, projectid: project.id, data: '', ...document })] as const] : []),
    ...pictures(service, project, isTaken),
    ...recordings(service, project, shown),
    ...(await artworkOf([...pages, ...symbols])),
  ];
}

/** A very long page stays packed: of its text it has only what other entries follow from. */
async function withWhatItNames(service: Service, project: ProjectRecord, page: PageRecord): Promise<PageRecord> {
  if (!page.compressedData) return page;
  const words = recordingsOf(service, project).map(({ commentid }) => commentid);
  const pattern = artworkIn(Object.values(artworkFolders).join('|'));
  const named = await service.use(Beside).run('namesInPackedPage', { text: page.compressedData, words, pattern });
  return { ...page, data: named.join('\n') };
}

/** A visitor sees only those symbols that lie on a page. Each page is read once, however many symbols there are. */
function namedIn(pages: readonly { data: string }[], symbols: readonly FileSymbol[]): FileSymbol[] {
  const known = new Set(symbols.map(({ id }) => id));
  const named = new Set<string>();
  // In the document of a frame quotation marks are encoded.
  for (const { data } of known.size > 0 ? pages : [])
    for (const [word] of data.replaceAll('%22', '"').matchAll(/[\w-]+/g)) if (known.has(word)) named.add(word);
  return symbols.filter(({ id }) => named.has(id));
}

/** Tells whether a project still gives the same archive. */
export function digestOf(entries: readonly Entry[]): string {
  const digest = createHash('sha256');
  for (const [name, content] of entries)
    digest.update(JSON.stringify([name, isText(content) ? content : [content.updateDate, content.size]]));
  return digest.digest('base64url');
}

export async function writeArchive({ files }: Service, id: string, entries: readonly Entry[]): Promise<Omit<ReceivedFile, 'name'>> {
  const location = files.incoming();
  try {
    await pipeline(archive(id, entries), createWriteStream(location));
    return { location, type: 'application/zip', size: (await stat(location)).size };
  } catch (error) {
    await rm(location, { force: true });
    throw error;
  }
}

/** Answers which pictures and files of the library show in these texts: a team also keeps there what nobody else is to see. */
async function libraryIn(service: Service, project: ProjectRecord, texts: readonly StoredText[]): Promise<(id: string) => boolean> {
  const known = new Set(service.files.list(`${projectFolder(project)}/images`).map((path) => withoutEnding(basename(path))));
  const named = new Set<string>();
  for (const { data, compressedData: text } of known.size > 0 ? texts : []) {
    const asked = { words: [...known], pattern: /$^/g };
    if (text) for (const name of await service.use(Beside).run('namesInPackedPage', { text, ...asked })) named.add(name);
    // Within a document signs are encoded, some twice.
    for (const [word] of data.replaceAll(/%(?:25)*[\dA-F]{2}/gi, ' ').matchAll(/[\w-]+/g)) if (known.has(word)) named.add(word);
    await letOthersIn();
  }
  return (id) => named.has(withoutEnding(id));
}

function texts(service: Service, project: OpenProjectRecord, isTaken: (id: string) => boolean): Entry[] {
  const { data, category, packOrder } = project;
  // The format escapes names twice.
  const files = listLibrary(service, project).flatMap(({ id, name, width, height, type }) =>
    isTaken(id) ? `<file id="${id}" name="${htmlEncode(htmlEncode(name))}" w="${width}" h="${height}" type="${type}"  ></file>` : [],
  );
  const order = (packOrder ?? '').split('--__--').filter(Boolean);
  const own = order.find((entry) => entry.startsWith(`${category}--||--`)) ?? (order.length > 0 ? `${category}--||--1` : category);
  return [
    ['project.xml', data],
    ['category.xml', `<category>${htmlEncode([own, ...order.filter((entry) => entry !== own)].join('--__--'))}</category>`],
    ['images.xml', `<images>${files.join('')}</images>`],
  ];
}

function documentOf({ database }: Service, { id }: ProjectRecord): { compressedData: string } | undefined {
  return database.get('SELECT compressedData FROM documents WHERE projectid = ?', id);
}

/** A file keeps the uploaded fonts among its pictures, and no middle sizes. */
function pictures({ files }: Service, project: ProjectRecord, isTaken: (id: string) => boolean): Entry[] {
  const folder = projectFolder(project);
  return [...files.list(`${folder}/images`), ...files.list(`${folder}/fonts`)].flatMap((path): Entry[] => {
    const isSeen = path.startsWith(`${folder}/fonts/`) || (!path.startsWith(`${folder}/images/middle/`) && isTaken(basename(path)));
    const file = isSeen ? files.find(path) : undefined;
    return file ? [[path.slice(folder.length + 1).replace(/^fonts\/(.+)\/font$/, 'images/$1'), file]] : [];
  });
}

/** Those of the recorded comments on these pages. A file keeps them among its pictures. */
function recordings(service: Service, project: ProjectRecord, pages: readonly { data: string }[]): Entry[] {
  return recordingsOf(service, project).flatMap(({ path, commentid, name }): Entry[] => {
    const file = pages.some(({ data }) => data.includes(commentid)) && service.files.find(path);
    return file ? [[`images/${recordingFileOf(commentid, withoutEnding(name) as MediaType)}`, file]] : [];
  });
}

function recordingsOf({ files }: Service, project: ProjectRecord): { path: string; commentid: string; name: string }[] {
  const folder = `${projectFolder(project)}/recordings`;
  return files.list(folder).map((path) => {
    const [commentid = '', name = ''] = path.slice(folder.length + 1).split('/');
    return { path, commentid, name };
  });
}

const artworkIn = (folder: string) => new RegExp(`/(?:${folder})/[\\w-]+/[^/<>"]+\\.svg`, 'g');

/** The shapes, icons and illustrations that are shown. */
async function artworkOf(drawings: readonly { data: string }[]): Promise<Entry[]> {
  const entries: Entry[] = [];
  for (const [kind, folder] of Object.entries(artworkFolders)) {
    const pattern = artworkIn(folder);
    for (const path of new Set(drawings.flatMap(({ data }) => data.match(pattern) ?? []))) {
      const [pack = '', file = ''] = path.split('/').slice(2);
      const picture = await drawArtwork(kind as ArtworkKind, pack, file);
      if (picture) entries.push([`library${path}`, picture]);
    }
  }
  return entries;
}

/** No picture is ever whole in memory. */
async function* archive(folder: string, entries: readonly Entry[]): AsyncGenerator<Uint8Array> {
  const written: Uint8Array[] = [];
  const zip = new Zip((error, piece) => {
    if (error) throw error;
    written.push(piece);
  });
  for (const [name, content] of entries) {
    const file = new (isText(content) ? ZipDeflate : ZipPassThrough)(`${folder}/${name}`);
    zip.add(file);
    for await (const piece of isText(content) ? piecesOf(content) : content.read()) {
      file.push(piece);
      yield* written.splice(0);
    }
    file.push(new Uint8Array(), true);
  }
  zip.end();
  yield* written;
}

/** Between them others are served. */
async function* piecesOf(text: string | PackedPage): AsyncGenerator<Uint8Array> {
  if (typeof text !== 'string') return yield* bytesOf(text.compressedData);
  const bytes = Buffer.from(text);
  for (let at = 0; at < bytes.length; at += step) {
    if (at > 0) await letOthersIn();
    yield bytes.subarray(at, at + step);
  }
}
