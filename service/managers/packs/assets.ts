import { decoded } from '#contract/decoded.ts';
import { decodeMarkup } from '#contract/markup.ts';
import type { ImageRecord } from '#contract/records/ImageRecord.ts';
import type { ProjectRecord } from '#contract/records/ProjectRecord.ts';
import type { DBComponentRecord } from '#contract/records/SavedComponentRecord.ts';
import type { Caller } from '../../base/Caller.ts';
import { withFolders } from '../../base/with-folders.ts';
import type { Service } from '../../Service.ts';
import { projectFolder } from '../../store/Files.ts';
import { inVisible, visible } from '../../store/Projects.ts';
import { Artifacts, type StoredArtifact } from '../artifacts/Artifacts.ts';
import { pictureFilesOf } from '../pictures/library.ts';
import { artifactsNamedIn, namesIn } from './names-in.ts';

/** What components need: pictures and uploaded fonts, each with the folder that holds it as a project would, and whole applications. */
export interface ComponentAssets {
  images: (Pick<ImageRecord, 'id' | 'name' | 'width' | 'height' | 'type'> & { folder: string })[];
  fonts: { id: string; filename: string; folder: string }[];
  artifacts: StoredArtifact[];
}

export const readAssets = (json: string): ComponentAssets => ({ images: [], fonts: [], artifacts: [], ...JSON.parse(json || '{}') });

const picture = /(<property name="imageID"[^<>]*>)([\w-][\w.-]*)(?=<)/g;
const otherFile = /(<property name="fileID"[^<>]*>)([\w-][\w.-]*)(?=<)/g;
/** A picture in the URI-encoded document of a power-up, by its id or by its address, which may begin below the service's own. */
const encoded = /(%22(?:coverFileID|src|poster|image)%22%3A%22|%22%3A%22(?:http|%2F)(?:(?!%22)[^<])*%2Fimages%2F)([\w-][\w.-]*)(?=%22)/g;
/** The marker of a plan, whose document is not encoded. */
const marker = /((?:&quot;|")icon(?:&quot;|"):(?:&quot;|")(?:http[^<&"]*\/images\/)?)([\w-][\w.-]*)(?=&quot;|")/g;
/** Board widgets name a picture by its address. */
const addressed = /(\/lattico\/company\/[^/<"]+\/projects\/[^/<"]+\/images\/)([\w-][\w.-]*)/g;
/** What people have put into an application is named by what they share there. */
const shared = /(qzlib(?::|%3A))([\w-][\w.-]*)/g;
const font = /(<property name="fontType"[^<>]*>)([^<]+\.\w+)(?=<)/g;
/** That of a widget or a text, in the URI-encoded document of a power-up. */
const innerFont = /(%22font%22%3A%22)((?:(?!%22)[^<]){1,800}\.\w+)(?=%22)/g;

/** Looks for them in the projects that the caller may read. */
export function findAssets(caller: Caller, data: string): ComponentAssets {
  const namesOf = (pattern: RegExp) => namesIn(data, pattern);
  const artifacts = findArtifacts(caller.service, data);
  const shown = artifacts.flatMap(({ page }) => Array.from(page.matchAll(/"qzlib:([\w-][\w.-]*)"/g), ([, id = '']) => id));
  const images = findImages(caller, [...new Set([...[picture, otherFile, encoded, marker, addressed, shared].flatMap(namesOf), ...shown])]);
  const fonts = new Set([...namesOf(font).map(decodeMarkup), ...namesOf(innerFont).map(decoded)]);
  return { images, fonts: findFonts(caller, [...fonts]), artifacts };
}

/** One question to the database, however many a paste names; and what one name has in several projects is the first that can be read. */
function findImages(caller: Caller, ids: readonly string[]): ComponentAssets['images'] {
  if (ids.length === 0) return [];
  const { service, user } = caller;
  type Image = Omit<ComponentAssets['images'][number], 'folder'> & { projectid: string };
  const rows = service.database.all<Image>(
    `SELECT projectid, id, name, width, height, type FROM images
     WHERE ${inVisible} AND id IN (SELECT value FROM json_each($ids)) ORDER BY rowid`,
    { user: user.username, ids: JSON.stringify(ids) },
  );
  const found = new Map(
    withFolders(caller, rows)
      .map((image) => [image.id, image] as const)
      .toReversed(),
  );
  return ids.flatMap((id) => found.get(id) ?? []);
}

function findFonts(caller: Caller, names: readonly string[]): ComponentAssets['fonts'] {
  if (names.length === 0) return [];
  const { service, user } = caller;
  const rows = service.database.all<{ projectid: string; data: string }>(
    `SELECT projectid, data FROM projectXML WHERE projectid IN (${visible}) AND instr(data, 'customfontid="') ORDER BY rowid`,
    { user: user.username },
  );
  const found = new Map<string, ComponentAssets['fonts'][number]>();
  for (const { data, folder } of withFolders(caller, rows)) {
    for (const [entry] of data.matchAll(/<[^<>]+>/g)) {
      const filename = decodeMarkup(/\bfontFamily="([^"]*)"/.exec(entry)?.[1] ?? '');
      const [, id] = /\bcustomfontid="([\w-]+)"/.exec(entry) ?? [];
      if (id && !found.has(filename)) found.set(filename, { id, filename, folder });
    }
  }
  return names.flatMap((name) => found.get(name) ?? []);
}

/** The applications and prototypes that components run. Whoever has the token of one may read it. */
export const findArtifacts = (service: Service, data: string): StoredArtifact[] => service.use(Artifacts).allNamed(artifactsNamedIn(data));

/** Each of their files, as its folder and its name in there. */
export const assetFiles = ({ images, fonts }: Pick<ComponentAssets, 'images' | 'fonts'>): string[][] => [
  ...images.flatMap(({ id, folder }) => pictureFilesOf(id).map((name) => [folder, name])),
  ...fonts.map(({ id, folder }) => [folder, `fonts/${id}/font`]),
];

/** Answers them as they lie in the new folder. However large they are, a copy takes no room. */
export function copyAssets({ files }: Service, { images, fonts, artifacts }: ComponentAssets, folder: string): ComponentAssets {
  for (const [from, name] of assetFiles({ images, fonts }))
    if (!files.find(`${folder}/${name}`)) files.copy(`${from}/${name}`, `${folder}/${name}`);
  return { images: images.map((image) => ({ ...image, folder })), fonts: fonts.map((font) => ({ ...font, folder })), artifacts };
}

/** Whether the library of a project lacks one of these pictures. */
export const bringsPictures = ({ service: { database } }: Caller, { images }: ComponentAssets, projectId: string): boolean =>
  images.some(({ id }) => !database.get('SELECT 1 FROM images WHERE projectid = ? AND id = ?', projectId, id));

/** What an Editor may not upload comes by no saved component either: of its pictures there remain those that the project has. */
export function allowedAssets(caller: Caller, assets: ComponentAssets, projectId: string | null | undefined): ComponentAssets {
  if (!projectId || assets.images.length === 0) return assets;
  if (caller.project(projectId, 'Editor').sharePerm?.canUploadImage !== false) return assets;
  return { ...assets, images: assets.images.filter((image) => !bringsPictures(caller, { ...assets, images: [image] }, projectId)) };
}

/** Components that members have saved, with what a project may get of their files. */
export async function loadSaved(
  caller: Caller,
  { id, name, data, assets: stored }: Pick<DBComponentRecord, 'id' | 'name' | 'data'> & { readonly assets: string },
  projectId: string | null | undefined,
): Promise<DBComponentRecord> {
  const assets = readAssets(stored);
  const allowed = allowedAssets(caller, assets, projectId);
  const isWithheld = allowed.images.length < assets.images.length;
  return { id, name, data, ...(await giveAssets(caller, allowed, projectId)), ...(isWithheld && { lacksPictures: true }) };
}

/** Makes them part of a project that the caller edits; without one it only says where they lie. */
export async function giveAssets(
  caller: Caller,
  assets: ComponentAssets,
  projectId: string | null | undefined,
): Promise<Pick<DBComponentRecord, 'images' | 'customFonts'>> {
  const { service, user } = caller;
  if (assets.images.length + assets.fonts.length + assets.artifacts.length === 0) return {};
  const project: ProjectRecord | undefined = projectId ? caller.project(projectId, 'Editor') : undefined;
  for (const version of project ? assets.artifacts : []) service.use(Artifacts).give(String(projectId), version);
  const { images, fonts } = project ? copyAssets(service, assets, projectFolder(project)) : assets;
  const place = { projectid: project?.id ?? '', clientid: project?.company ?? '' };
  const made = { creator: user.username, createDate: new Date() };
  for (const { id, name, width, height, type } of project ? images : []) {
    service.database.run(
      'INSERT OR IGNORE INTO images (projectid, id, name, creator, createDate, width, height, type) VALUES (?, ?, ?, ?, ?, ?, ?, ?)',
      place.projectid,
      id,
      name,
      user.username,
      Date.now(),
      width,
      height,
      type,
    );
  }
  return {
    images: images.map(({ folder, ...image }) => ({
      ...image,
      ...place,
      ...made,
      url: `${service.url}files/${folder}/images/${image.id}`,
    })),
    customFonts: fonts.map(({ folder, ...font }) => ({ ...font, ...place, url: `${service.url}files/${folder}/fonts/${font.id}/font` })),
  };
}

/** Lets components be drawn before any project has their pictures. */
export function withOwnPictures(data: string, { images }: ComponentAssets): string {
  const written = (write: (address: string) => string) => (all: string, before: string, id: string) => {
    const image = images.find((each) => each.id === id);
    return image ? before.replace(/(?:http|%2F).*/, '') + write(`${image.folder.replace(/^app\//, '')}/images/${id}`) : all;
  };
  return data.replace(picture, written(String)).replace(encoded, written(encodeURIComponent)).replace(marker, written(String));
}
