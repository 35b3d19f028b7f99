import { encodeDocument } from '#contract/powerups/document.ts';
import { type EntryList, entryNouns, frameOrder, type Storyboard, storyboardEntries } from '#contract/powerups/storyboard.ts';
import type { PowerUpEditor } from '../base/PowerUpEditor.ts';
import { picturesInStore } from '../base/pictures.ts';
import { projectFolders } from '../base/project.ts';
import { coverFiles, getCoverMediaUrl, moveCoversToStore } from '../planning/covers.ts';

const fileTypes = new Set(['audio', 'video', 'pdf']);
const lists = Object.keys(entryNouns) as EntryList[];

/** The files of the project that a storyboard uses. Characters and fields name theirs by whole addresses. */
export function storyboardFiles(board: Storyboard): string[] {
  const covers = board.scenes.flatMap((scene) => coverFiles([scene, ...scene.frames]));
  const fields = board.settings.storyboardSettings.customFields.filter(({ type = '' }) => fileTypes.has(type));
  const pictures = lists.flatMap((list) => storyboardEntries(board, list).map(({ image }) => image ?? ''));
  const held = frameOrder(board).flatMap(({ frame }) => fields.map(({ id }) => frame.metadata[id] ?? ''));
  return [...covers, ...[...pictures, ...held].map((address) => address.slice(address.lastIndexOf('/') + 1)).filter(Boolean)];
}

/** The document for a template of the store, which has the files too; null when it names none. */
export function inStore(editor: PowerUpEditor, board: Storyboard | undefined, templateID: string): string | null {
  if (!board) return null;
  const hasCovers = moveCoversToStore(
    board.scenes.flatMap((scene) => [scene, ...scene.frames]),
    templateID,
  );
  const data = encodeDocument(board);
  return picturesInStore(editor, data, templateID) ?? (hasCovers ? data : null);
}

/** The storyboard with the address of each picture that is a cover. */
export function withCoverUrls(board: Storyboard): object {
  const folders = projectFolders();
  const withUrl = ({ coverType, coverFileID, ...frame }: Storyboard['scenes'][0]['frames'][0]) => ({
    ...frame,
    coverType,
    coverFileID,
    ...(coverFileID && (coverType ?? 'image') === 'image' && { coverUrl: getCoverMediaUrl(folders, coverFileID) }),
  });
  return { ...board, scenes: board.scenes.map((scene) => ({ ...scene, frames: scene.frames.map(withUrl) })) };
}
