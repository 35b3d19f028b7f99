/*
 * Stores, copies and addresses the files that a power-up keeps in a project. The folder is built
 * from the project and the power-up in `Asking`, not from what the page says, so both uploads and
 * copies stay tied to the caller. Pages deal in full addresses, while the service is given ids and
 * paths relative to the folder.
 */
import { QZ_PowerupManager } from '#common/managers.ts';
import { QZ_Global } from '#common/QZ_Global.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { uploadFile } from '#common/remote.ts';
import { isPathWithin } from '#contract/powerups/paths.ts';
import { type Asking, fail, succeed, textIn } from './asking.ts';

const folderOf = ({ project: { id, company }, powerup }: Asking) => `app/lattico/company/${company}/projects/${id}/powerup/${powerup.id}`;

/** The local service keeps all in one store, whose paths lie under the same address. */
const bucket = () => QZ_Global.getS3URL().replace(/\/$/, '');

/** The files of a power-up, in its own folder of the project. */
export const fileAnswers = {
  async addFile(asking: Asking, file: File | Blob, name?: string): Promise<unknown> {
    const { project, powerup } = asking;
    // A plain Blob has no name, so it is wrapped in a File. A `name` that was given wins over the
    // file's own in `fields`.
    const given = file instanceof File ? file : new File([file], name ?? 'file', { type: file.type });
    const fields = { projectid: project.id, powerupid: powerup.id, filename: name ?? given.name };
    // The service answers with JSON as text. If it cannot be parsed, the error travels up to
    // `PowerupInterface.answer`, which makes a failure of it.
    const { status, message, thumbnail } = JSON.parse((await uploadFile('powerupfile', fields, given)).trim());
    if (status !== 'success' || !message) return fail(message);
    return { ...succeed(QZ_Global.getS3CdnURL() + message), ...(thumbnail && { thumbnail: `${bucket()}/${thumbnail}` }) };
  },

  async copyFile(asking: Asking, from: string, to: string): Promise<unknown> {
    const { project, powerup } = asking;
    const folder = `${bucket()}/${folderOf(asking)}/`;
    // An address in the folder loses that prefix: the folder followed by `page/a.png` becomes
    // `page/a.png`. One from elsewhere becomes an empty text. Both results must then satisfy
    // `isPathWithin` before the service hears of them.
    const paths = [from, to].map((address) => (address.startsWith(folder) ? address.slice(folder.length) : ''));
    if (!paths.every(isPathWithin)) return fail('Invalid URL');
    const [source = '', target = ''] = paths;
    const user = QZ_UserSession.getUser();
    const answer = await QZ_PowerupManager.copyPowerupFile(user, project.company, project.id, powerup.id, source, target);
    return answer === 'success' ? succeed('File copied successfully') : fail('File copy failed');
  },

  // The address is only put together; nothing checks that files exist there.
  getAssetPath: (asking: Asking) => succeed(`${bucket()}/${folderOf(asking)}/page/common/assets/`),

  getServerS3URL: (asking: Asking, options?: object) =>
    succeed(options && 'cdnURL' in options && options.cdnURL ? QZ_Global.cdnURL() : `${QZ_Global.getS3URL()}${folderOf(asking)}/page/`),

  async exportFontsToZip({ project, powerup }: Asking, pathId: string, pageId: string): Promise<unknown> {
    const user = QZ_UserSession.getUser();
    const answer = await QZ_PowerupManager.exportFontsToZip(user, project, powerup.id, pathId, pageId, qz_main.PUBLIC ?? false);
    return succeed(`${bucket()}/${textIn(JSON.parse(answer), 'message')}`);
  },
};
