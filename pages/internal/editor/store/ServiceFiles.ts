import { QZ_FeedbackManager, QZ_FontManager, QZ_ImageManager } from '#common/managers.ts';
import { QZ_Global } from '#common/QZ_Global.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { assetURL } from '#common/records/asset-addresses.ts';
import type { QZ_CustomFont } from '#common/records/fonts.ts';
import { QZ_Image } from '#common/records/QZ_Image.ts';
import { fetchFromService, uploadFile } from '#common/remote.ts';
import { pictureRefusals, withoutEnding } from '#contract/records/ImageRecord.ts';
import type { MediaType } from '#contract/records/PinEntry.ts';
import { proofOf } from '#contract/remote-call.ts';
import type { FileContent, ProjectFiles } from './ProjectFiles.ts';

/** The files of a project that the service keeps. Co-editors hear of every change of the library once it is stored. */
export class ServiceFiles implements ProjectFiles {
  readonly hasLimits = true;

  constructor(private readonly project: { readonly id: string; readonly company: string }) {}

  async list(): Promise<QZ_Image[]> {
    const records = await QZ_ImageManager.list(this.project.company, this.project.id);
    return (records ?? []).map((record) => Object.assign(new QZ_Image(), record));
  }

  async add(
    { id, name, type }: QZ_Image,
    { file, thumbnail }: FileContent,
    signal?: AbortSignal,
    progress?: (share: number) => void,
  ): Promise<void> {
    const { id: project, company } = this.project;
    const uid = withoutEnding(id);
    const fields = {
      company,
      size: String(Math.floor(file.size / 1024)),
      username: QZ_UserSession.getUser().username,
      project,
      name: 'Html 5 File API/FormData',
      fileToUpload: file,
      filename: name,
      // The service adds the ending of a vector picture itself.
      uid,
      ...(type === 'image' ? { mime: file.type } : { mime: file.type, ext: id.slice(uid.length + 1) }),
    };
    const body = new FormData();
    for (const [field, value] of Object.entries(fields)) body.set(field, value);
    await post(body, signal, progress);
    // The service makes those of pictures. A video without one is still there.
    if (thumbnail && type === 'video')
      await uploadFile('upload', { project, uid, thumbnail: 'true' }, new File([thumbnail], 'frame')).catch(console.warn);
    qz_main.rtc?.imageSync('addImage');
  }

  async addTrack(recording: string, track: Blob): Promise<void> {
    const fields = { project: this.project.id, uid: withoutEnding(recording), ext: 'json', mime: 'application/json' };
    await uploadFile('upload', fields, new File([track], 'track.json', { type: 'application/json' }));
  }

  async addRecording(commentid: string, type: MediaType, content: Blob): Promise<void> {
    const { id, company } = this.project;
    const pageid = qz_main.editorController?.page?.eid ?? '';
    // Its copies have pins of their own, so it bears its own name.
    const fields = { projectid: id, pageid, cid: commentid, commentid, type };
    await uploadFile('media-upload', fields, new File([content], type));
    // Nobody tells when such a copy is deleted: it stays as long as a page shows it.
    await QZ_FeedbackManager.deleteBoardFeedback(QZ_UserSession.getUser(), id, company, pageid, commentid);
  }

  async rename(image: QZ_Image): Promise<void> {
    await QZ_ImageManager.renameImage(QZ_UserSession.getUser(), this.project.company, image);
    qz_main.rtc?.imageSync('renameImage', image);
  }

  async delete(image: QZ_Image): Promise<void> {
    await QZ_ImageManager.deleteImage(QZ_UserSession.getUser(), this.project.company, image);
    qz_main.rtc?.imageSync('delImage', image);
  }

  addFont(file: File): Promise<string> {
    return uploadFile('uploadfont', { project: this.project.id }, file);
  }

  /** The copy of a project has the files of the original in its own folder. */
  async readFont({ id, projectid, clientid }: QZ_CustomFont): Promise<ArrayBuffer> {
    const folderOf = (...names: unknown[]) => names.map((name) => encodeURIComponent(String(name))).join('/projects/');
    for (const folder of new Set([folderOf(this.project.company, this.project.id), folderOf(clientid, projectid)])) {
      const response = await fetchFromService(assetURL.cdn(`company/${folder}/fonts/${id}/font`));
      if (response.ok) return response.arrayBuffer();
    }
    throw new Error('The file of this font is gone');
  }

  /** The file of a font that came from another project is still needed there. */
  async deleteFont(font: QZ_CustomFont): Promise<void> {
    await QZ_FontManager.deleteCustomFont(QZ_UserSession.getUser(), { ...font, id: font.id ?? '', projectid: this.project.id });
  }
}

/** `fetch` cannot tell how much of a body has gone out. */
function post(body: FormData, signal?: AbortSignal, progress?: (share: number) => void): Promise<void> {
  return new Promise((resolve, reject) => {
    signal?.throwIfAborted();
    const request = new XMLHttpRequest();
    request.open('POST', new URL('upload', QZ_Global.serverURL()));
    request.withCredentials = true;
    for (const [name, value] of Object.entries(proofOf(QZ_UserSession.getUser()))) request.setRequestHeader(name, value);
    request.upload.onprogress = ({ loaded, total }) => progress?.(total ? loaded / total : 1);
    request.onloadend = () => {
      const { status, responseText } = request;
      if (responseText.trim() === 'invalid') reject(new Error(pictureRefusals.damaged));
      else if (status === 200) resolve();
      else reject(new Error(((status < 500 || status === 507) && responseText) || 'The upload broke off, and nothing was stored.'));
    };
    signal?.addEventListener('abort', () => request.abort());
    request.send(body);
  });
}
