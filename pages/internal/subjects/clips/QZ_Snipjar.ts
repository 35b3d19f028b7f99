import { QZ_ClipManager, QZ_ProjectManager } from '#common/managers.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { fetchFromService } from '#common/remote.ts';
import { decompressData } from '#common/utils/compressed.ts';
import { guidGenerator } from '#common/utils/ids.ts';
import type { Clip } from '#contract/clips.ts';

/** Reads the contents of clips by their ids. */
export interface ClipSource {
  has(id: string): boolean;
  /** Null for a content that is gone. */
  getText(id: string): Promise<string | null>;
  /** Loads a clip that is no text, such as a recording. */
  getFile(id: string): Promise<Blob>;
}

const thisWindow = guidGenerator();

/** The way from a window to the clips that the user's browser has taken: they wait in a box of the service. */
export const QZ_Snipjar = {
  detect: () => QZ_ClipManager.detect(QZ_UserSession.getUser()),
  setLastBoard: (address: string, title: string, page: string) =>
    QZ_ClipManager.setLastBoard(QZ_UserSession.getUser(), address, title, page),
  listClips: () => QZ_ClipManager.listClips(QZ_UserSession.getUser()),
  /** This window brings these onto its page, and no others. Answers those that no other window has. */
  hold: (uids: string[]) => QZ_ClipManager.holdClips(QZ_UserSession.getUser(), thisWindow, uids),
  remove: (uids: string[]) => QZ_ClipManager.removeClips(QZ_UserSession.getUser(), uids),

  source(clips: readonly Clip[]): ClipSource {
    const ids = new Set(clips.flatMap(({ parts }) => Object.values(parts)));
    return { has: (id) => ids.has(id), getText: chromeText, getFile };
  },
};

/** The text of one clip; null where it is gone or cannot be read. */
export async function chromeText(id: string): Promise<string | null> {
  const data = await QZ_ProjectManager.getChromeData(id).catch(() => null);
  return data ? decompressData(data).catch(() => null) : null;
}

async function getFile(id: string): Promise<Blob> {
  const response = await fetchFromService(`clips/${id}`);
  if (!response.ok) throw new Error(await response.text());
  return response.blob();
}
