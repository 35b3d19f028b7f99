/*
 * Writes an imported project into the database and the file store under the caller's name. After a
 * check on the document's size, everything runs inside one transaction callback, so a throw at any
 * step undoes the rows written before it. The project is created first because the later rows and
 * the folder need its id, and room is asked for before the first page or symbol is saved. Received
 * files come last; two helpers below decide from a file's id and type whether it is a recording, a
 * font or a picture.
 */
import { gzipSync } from 'node:zlib';
import type { NewProject } from '#contract/managers/QZ_ProjectManager.ts';
import type { ImportedProject } from '#contract/project-import.ts';
import type { AtelionRecord } from '#contract/records/AtelionRecord.ts';
import { largestDocument } from '#contract/records/DocumentRecord.ts';
import { recordingOf } from '#contract/records/PinEntry.ts';
import type { Caller } from '../../base/Caller.ts';
import { Refusal } from '../../Refusal.ts';
import { projectFolder, type ReceivedFile } from '../../store/Files.ts';
import { Artifacts } from '../artifacts/Artifacts.ts';
import { Packs, symbolsOf } from '../packs/Packs.ts';
import { addBroughtRecording, isRecording, recordingPath } from '../pins/recording-files.ts';
import { makeRoom } from '../projects/pages.ts';
import type { BroughtPage, BroughtTexts } from './bring-texts.ts';

/** Makes the project with all that it holds, in one step: when anything fails, nothing of it stays. */
export function storeProject(
  caller: Caller,
  given: NewProject,
  space: AtelionRecord | undefined,
  content: ImportedProject,
  received: ReceivedFile[],
  { pages: shown, trash, symbols, revisions, artifacts }: BroughtTexts,
): void {
  const { service, user } = caller;
  const { database, projects, pages, files } = service;
  const { username } = user;
  const now = Date.now();
  // The limit is in bytes of UTF-8, not characters, and a missing document counts as 0. It is
  // checked before the transaction, so a refusal here has nothing to undo.
  if (Buffer.byteLength(content.document ?? '') > largestDocument) throw new Refusal('The document of this project is too large.');
  database.transaction(() => {
    // The imported data stands after the spread, so it replaces any data in the given values.
    const project = projects.create(user, { ...given, data: content.data }, space);
    projects.setCategory(project, content.category, content.packOrder);
    const folder = projectFolder(project);
    const save = ({ packed, ...page }: BroughtPage) => pages.save(project, { ...page, projectid: project.id }, null, packed);
    // Trash counts towards the needed room like the shown pages, and both are asked for in one sum
    // before either is saved.
    makeRoom(caller, project, sizeOf([...trash, ...shown]));
    service.use(Packs).needRoom(symbolsOf(project), sizeOf(symbols));
    // A trashed page must exist before it can be deleted, so each is saved like a shown one and
    // then deleted in the importing user's name.
    for (const page of trash) {
      save(page);
      pages.delete(project, page.eid, username);
    }
    for (const page of shown) save(page);
    // The place in the list becomes the sort value, starting at 0. A symbol that collides with a
    // stored row is skipped without failing the import, which leaves a gap in the numbers.
    for (const [sort, symbol] of symbols.entries())
      database.run(
        `INSERT OR IGNORE INTO savedComponents (projectid, id, name, data, thumbnail, sort)
         VALUES ($projectid, $id, $name, $data, $thumbnail, $sort)`,
        { ...symbol, sort, projectid: project.id },
      );
    // A project file has no applications: those of this service outlast the project that they were made in.
    for (const version of artifacts) service.use(Artifacts).give(project.id, version);
    // Oldest first, on a sorted copy. The importing user becomes the creator, and the auto flag is
    // stored as 0 or 1.
    for (const revision of revisions.toSorted((one, other) => one.createDate - other.createDate))
      database.run(
        `INSERT OR IGNORE INTO revisions (projectid, pageid, id, note, creator, auto, createDate, data, compressedData)
         VALUES ($projectid, $pageid, $id, $note, $username, $auto, $createDate, $data, $compressedData)`,
        { ...revision, auto: Number(revision.auto), projectid: project.id, username },
      );
    // A null or empty document gets no row. Otherwise the text is stored gzipped and in base64.
    if (content.document) {
      const compressed = gzipSync(content.document).toString('base64');
      database.run('INSERT INTO documents VALUES (?, ?, 1, ?, ?, ?)', project.id, compressed, now, now, username);
    }
    // The list is inserted from its end, and OR IGNORE keeps the row that came first, so of two
    // colliding images the later one in the list stays.
    for (const image of content.images.toReversed())
      database.run(
        `INSERT OR IGNORE INTO images (projectid, id, name, creator, createDate, width, height, type)
         VALUES ($projectid, $id, $name, $username, $now, $width, $height, $type)`,
        { ...image, projectid: project.id, username, now },
      );
    for (const file of received) {
      const recording = recordedIn(file, content);
      if (recording) addBroughtRecording(database, project, { ...recording, pageid: '', cid: '' });
      files.keep(`${folder}/${placeOf(file, content)}`, file, user);
    }
  });
}

/**
 * Counts the packed size where there is one, else the UTF-8 bytes of the data: a page packed to
 * 300 and an unpacked "é" make 302. An empty list gives 0.
 */
const sizeOf = (texts: readonly Pick<BroughtPage, 'data' | 'packed'>[]) =>
  texts.reduce((sum, { data, packed }) => sum + (packed?.size ?? Buffer.byteLength(data)), 0);

/** The recorded comment whose file this is. */
function recordedIn({ name, type }: ReceivedFile, { images }: ImportedProject) {
  // An id listed among the images is a picture, even if it could also be read as a recording's.
  const id = name.replace('images/', '');
  const recording = images.some((image) => image.id === id) ? undefined : recordingOf(id);
  return recording && isRecording(recording.type, type) ? recording : undefined;
}

/** A project file keeps recorded comments and uploaded fonts among its pictures. */
function placeOf(file: ReceivedFile, content: ImportedProject): string {
  // Recordings are tried first, then fonts. A font file "images/abc" moves to "fonts/abc/font"
  // only if the project's data names customfontid="abc"; otherwise it keeps its name.
  const recording = recordedIn(file, content);
  const { name, type } = file;
  if (recording) return recordingPath(recording.commentid, recording.type);
  const id = name.replace('images/', '');
  return type.startsWith('font/') && content.data.includes(`customfontid="${id}"`) ? `fonts/${id}/font` : name;
}
