/*
 * Tells a power-up about the user and the project, and links its own pages with each other and
 * with public viewers. Some operations answer with bare values and others with a status from
 * `succeed` or `fail`, so callers depend on the form of each. Messages and the closing of dialogs
 * compare `installationid`, which keeps a page to the frames of its own installation.
 * `getPublicURL` writes data with `toBase64` and `getPublicDetails` reads it with `fromBase64`;
 * the two must change together, or links already given out stop working.
 */
import { QZ_Global } from '#common/QZ_Global.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import type { QZ_Powerup } from '#common/records/catalogue.ts';
import { cutText } from '#contract/cut-text.ts';
import { type Asking, fail, succeed, textIn } from './asking.ts';

/** The user, the project, and the other pages of the same power-up. */
export const projectAnswers = {
  getUserInfo() {
    // A visitor who is not signed in gets false instead of a record.
    if (!QZ_UserSession.isSignedIn()) return false;
    const { username: email, firstName, lastName, company: clientid, accountType } = QZ_UserSession.getUser();
    return { email, firstName, lastName, role: qz_main.PERMISSION, clientid, accountType };
  },

  getProjectInfo({ project, powerup }: Asking) {
    const {
      id,
      title: name,
      thumbnailURL: thumbnailUrl,
      company,
      creator,
      collaborators,
      spaceId,
      drawingType,
      published,
      share,
    } = project;
    // `published` decides when it is set, and `share` only when it is null or undefined. With
    // `published` false and `share` true there is no address.
    const publicURL = (published ?? share) ? `${QZ_Global.serverURL()}view/${project.publicURL}` : null;
    const ids = { powerupId: powerup.id, powerupInstallId: powerup.installationid };
    return { id, name, thumbnailUrl, company, creator, collaborators, spaceId, ...ids, drawingType, publicURL };
  },

  getProjectUsers: ({ project }: Asking) => (project.collaborators ?? []).map(({ userid: email, type: userType }) => ({ email, userType })),

  checkIsAtelion: ({ project }: Asking) => Boolean(project.spaceId && project.spaceId !== 'default'),

  // Without a controller the requirement counts as not met.
  checkVersionRequirement: (_asking: Asking, version: string) => qz_main.powerupController?.checkVersionRequirement(version) ?? false,

  /** Only to pages of the power-up that sends it. */
  sendMessage({ powerup }: Asking, target: string, value: unknown): void {
    // The cast only satisfies the type: `target` may be any text. A place that has no frame, or
    // one of another installation, gets nothing, and the sender is not told.
    const frame = qz_main.powerupController?.frames.get(target as 'sidebar');
    if (frame?.powerup.installationid === powerup.installationid) frame.post({ method: 'receiveMessage', value });
  },

  openModal({ powerup }: Asking, options: object = {}): unknown {
    const { powerupController } = qz_main;
    // One dialog at a time, whichever power-up has opened it.
    if (!powerupController || powerupController.modal) return fail('A dialog is open already.');
    const isResizable = 'isResizable' in options && options.isResizable === true;
    const title = cutText(textIn(options, 'title').trim(), 100) || powerup.name;
    // Not awaited, because `openModal` ends only when the dialog has gone. The page that asked
    // would otherwise wait for its answer until then.
    void powerupController.openModal(powerup, { page: textIn(options, 'page'), title, isResizable });
    return succeed();
  },

  closeModal: ({ powerup }: Asking) => (closeModalOf(powerup) ? succeed() : fail('No dialog is open.')),

  escape({ editor, powerup }: Asking): void {
    // One call undoes one thing: an open dialog of this power-up goes first. Only without one does
    // a selection mode end, and only one whose type begins with `powerup-`, as those for picking
    // and for the preview do.
    if (!closeModalOf(powerup) && editor.SELECTMODE_TYPE.startsWith('powerup-')) editor.disableSelectMode();
  },

  getPublicURL({ project, powerup, editor }: Asking, data: string): unknown {
    if (!powerup.isPublic) return fail('Powerup is not enabled for public');
    if (!project.share) return fail('Project is not shared as public');
    // Base64 can contain `+`, `/` and `=`, hence the further encoding. All this stands after the
    // `#`, a part that browsers do not send to the server.
    const place = `#/page/${editor.page?.eid}/powerup/${powerup.id}/powerupdata/${encodeURIComponent(toBase64(data))}`;
    return succeed(`${QZ_Global.serverURL()}view/viewpowerup&powerupdata=${project.id}${place}`);
  },

  getPublicDetails() {
    const isPublic = qz_main.PUBLIC ?? false;
    const data = qz_main.powerupController?.powerupPublicData;
    // The data is given out only in a public view; elsewhere, and when it cannot be decoded, it is
    // null.
    return { isPublic, data: isPublic && data ? fromBase64(data) : null };
  },
};

/** False when it has none open. */
function closeModalOf({ installationid }: QZ_Powerup): boolean {
  const { powerupController } = qz_main;
  // Either kind of dialog counts. With none open, the comparison below is with undefined, and the
  // answer is false.
  const open = powerupController?.frames.get('modal') ?? powerupController?.frames.get('resizemodal');
  if (open?.powerup.installationid !== installationid) return false;
  powerupController?.closeModal();
  return true;
}

/** Each character is one byte; what holds others goes as UTF-8 after a mark that no such text begins with. */
const mark = '\u00ef\u00bb\u00bf';

function toBase64(text: string): string {
  // `btoa` throws on characters above 255. So `é`, which is 233, goes as it is, while `€`, which
  // is 8364, makes the whole text go as UTF-8, in which it is the three bytes 226, 130 and 172.
  const isOfBytes = [...text].every((letter) => letter.charCodeAt(0) < 256);
  return btoa(isOfBytes ? text : mark + Array.from(new TextEncoder().encode(text), (byte) => String.fromCharCode(byte)).join(''));
}

/**
 * Undoes `toBase64`: a text without the mark is returned as decoded, and one with it loses the
 * mark before its bytes are read as UTF-8.
 */
function fromBase64(data: string): string | null {
  try {
    const text = atob(data);
    if (!text.startsWith(mark)) return text;
    return new TextDecoder().decode(Uint8Array.from(text.slice(mark.length), (letter) => letter.charCodeAt(0)));
  } catch {
    // `atob` throws on text that is not base64, as in a link cut short or altered; that counts as
    // no data.
    return null;
  }
}
