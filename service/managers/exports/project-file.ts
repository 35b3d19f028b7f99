import { createWriteStream } from 'node:fs';
import { stat } from 'node:fs/promises';
import type { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { Zip, ZipDeflate, ZipPassThrough } from 'fflate';
import type { ProjectRecord } from '../../../contract/records/ProjectRecord.ts';
import type { Service } from '../../Service.ts';
import { projectFolder, type ReceivedFile } from '../../store/Files.ts';
import { listLibrary } from '../pictures/library.ts';

/** By its name in the project's folder: a text, or how a file is opened. */
type Entry = readonly [name: string, content: string | (() => Readable)];

/** The saved project as the archive that a local project file is. It holds no comments, revisions or deleted pages. */
export async function writeProjectFile(
  service: Service,
  project: ProjectRecord,
  hasDocument: boolean,
): Promise<Omit<ReceivedFile, 'name'>> {
  const entries = [...texts(service, project), ...(hasDocument ? documentOf(service, project) : []), ...pictures(service, project)];
  const location = service.files.incoming();
  await pipeline(archive(project.id, entries), createWriteStream(location));
  return { location, type: 'application/zip', size: (await stat(location)).size };
}

function texts(service: Service, project: ProjectRecord): Entry[] {
  const { data, category, packOrder } = service.projects.open(project);
  // The format escapes names twice.
  const files = listLibrary(service, project).map(
    ({ id, name, width, height, type }) =>
      `<file id="${id}" name="${escaped(escaped(name))}" w="${width}" h="${height}" type="${type}"  ></file>`,
  );
  const order = (packOrder ?? '').split('--__--').filter(Boolean);
  const own = order.find((entry) => entry.startsWith(`${category}--||--`)) ?? (order.length > 0 ? `${category}--||--1` : category);
  return [
    ['project.xml', data],
    ['category.xml', `<category>${escaped([own, ...order.filter((entry) => entry !== own)].join('--__--'))}</category>`],
    ['images.xml', `<images>${files.join('')}</images>`],
    ...service.pages.listOrphaned(project, []).map(({ eid, data }): Entry => [`pages/${eid}.xml`, data]),
  ];
}

function documentOf({ database }: Service, { id }: ProjectRecord): Entry[] {
  const stored = database.get<{ compressedData: string }>('SELECT compressedData FROM documents WHERE projectid = ?', id);
  return stored ? [['docs/main.json', JSON.stringify({ id, projectid: id, data: '', ...stored })]] : [];
}

/** A file keeps the uploaded fonts among its pictures. */
function pictures({ files }: Service, project: ProjectRecord): Entry[] {
  const folder = projectFolder(project);
  return [...files.list(`${folder}/images`), ...files.list(`${folder}/fonts`)].flatMap((path): Entry[] => {
    const file = files.find(path);
    return file ? [[path.slice(folder.length + 1).replace(/^fonts\/(.+)\/font$/, 'images/$1'), () => file.read()]] : [];
  });
}

/** No picture is ever whole in memory. */
async function* archive(folder: string, entries: readonly Entry[]): AsyncGenerator<Uint8Array> {
  const written: Uint8Array[] = [];
  const zip = new Zip((error, piece) => {
    if (error) throw error;
    written.push(piece);
  });
  for (const [name, content] of entries) {
    const file = new (typeof content === 'string' ? ZipDeflate : ZipPassThrough)(`${folder}/${name}`);
    zip.add(file);
    for await (const piece of typeof content === 'string' ? [Buffer.from(content)] : content()) {
      file.push(piece);
      yield* written.splice(0);
    }
    file.push(new Uint8Array(), true);
  }
  zip.end();
  yield* written;
}

const entities: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' };

const escaped = (text: string) => text.replace(/[&<>"]/g, (sign) => entities[sign] as string);
