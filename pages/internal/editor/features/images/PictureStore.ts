/*
 * Offers one contract for keeping pictures in two forms: requests to the service, or writes into
 * the project's own file. The service form posts the bytes first and then tells co-editors through
 * `rtc`. The file form keeps bytes and listing apart, so it orders the two steps and queues the
 * changes of the listing. Callers can use either without knowing which one they hold.
 */
import { pictureRefusals, withoutEnding } from '../../../../../contract/records/ImageRecord.ts';
import { proofOf } from '../../../../../contract/remote-call.ts';
import { QZ_ImageManager } from '../../../common/managers.ts';
import { QZ_Global } from '../../../common/QZ_Global.ts';
import { QZ_UserSession } from '../../../common/QZ_UserSession.ts';
import { QZ_Image } from '../../../common/records/QZ_Image.ts';
import { uploadFile } from '../../../common/remote.ts';
import { shell } from '../../../common/shell.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { PictureFile } from './picture-file.ts';

/** Where the pictures of the open project are kept. What fails rejects with a sentence for the user. */
export interface PictureStore {
  list(): Promise<QZ_Image[]>;
  /** `progress` hears the share that has gone out. */
  add(image: QZ_Image, picture: PictureFile, signal: AbortSignal, progress: (share: number) => void): Promise<void>;
  rename(image: QZ_Image): Promise<void>;
  delete(image: QZ_Image): Promise<void>;
}

/** With the service; co-editors hear of every change once it is stored. */
export const servicePictures = (project: { readonly id: string; readonly company: string }): PictureStore => ({
  // An answer without records becomes an empty list. Plain records are copied onto `QZ_Image`
  // objects so that they have its prototype.
  async list() {
    const records = await QZ_ImageManager.list(project.company, project.id);
    return (records ?? []).map((record) => Object.assign(new QZ_Image(), record));
  },

  // The ending is sent apart from the id unless it is a picture: a video `k1.mp4` goes out as uid
  // `k1` and ext `mp4`. The size is in whole units of 1024 bytes, rounded down, so 1500 bytes are
  // sent as `1`.
  async add({ id, name, type }, { file, thumbnail }, signal, progress) {
    const uid = withoutEnding(id);
    const body = new FormData();
    const fields = {
      ...{ company: project.company, size: String(Math.floor(file.size / 1024)), username: QZ_UserSession.getUser().username },
      ...{ project: project.id, name: 'Html 5 File API/FormData', fileToUpload: file, filename: name },
      // The service adds the ending of a vector picture itself.
      ...{ uid, ...(type === 'image' ? { mime: file.type } : { mime: file.type, ext: id.slice(uid.length + 1) }) },
    };
    for (const [field, value] of Object.entries(fields)) body.set(field, value);
    // Everything below waits for this: a refused or aborted upload rejects here, so no thumbnail
    // follows and co-editors hear nothing.
    await post(body, signal, progress);
    // The service makes those of pictures. A video without one is still there.
    if (thumbnail && type === 'video')
      await uploadFile('upload', { project: project.id, uid, thumbnail: 'true' }, new File([thumbnail], 'frame')).catch(console.warn);
    qz_main.rtc?.imageSync('addImage');
  },

  async rename(image) {
    await QZ_ImageManager.renameImage(QZ_UserSession.getUser(), project.company, image);
    qz_main.rtc?.imageSync('renameImage', image);
  },

  async delete(image) {
    await QZ_ImageManager.deleteImage(QZ_UserSession.getUser(), project.company, image);
    qz_main.rtc?.imageSync('delImage', image);
  },
});

/** Inside the project's file. */
export function filePictures(files: NonNullable<QZ_Main['fileController']>): PictureStore {
  // The end of a queue. Each change reads the listing, alters it and writes it whole, so two
  // running at once would start from the same list and the later write would lose the earlier
  // change.
  let lastChange = Promise.resolve();
  const changeListing = (change: (images: QZ_Image[]) => QZ_Image[]) => {
    // The listing is loaded when the turn comes, not when the change is queued, so it holds what
    // the changes before it have written.
    const write = async () => files.saveImageListing(change(await files.loadImageListing()));
    // `write` stands in both places so that a failed change does not block the next one. Its own
    // caller still gets the rejection, and the project is marked as changed only after a
    // successful write.
    lastChange = lastChange.then(write, write).then(() => QZ_ChangeManager.CHANGED(true));
    return lastChange;
  };
  const bytesOf = async (blob: Blob) => new Uint8Array(await blob.arrayBuffer());
  return {
    list: () => files.loadImageListing(),

    // The bytes go in before the listing, so an entry is listed only once its picture is stored.
    // `signal` and `progress` are not used here.
    async add(image, { file, thumbnail }) {
      try {
        await shell.storeProjectPicture(`images/${image.id}`, await bytesOf(file));
        if (thumbnail) await shell.storeProjectPicture(`images/thumbnails/${withoutEnding(image.id)}`, await bytesOf(thumbnail));
      } catch (cause) {
        // Takes back what may be half stored. If that fails too it is only reported, so that the
        // caller still gets the sentence below.
        await files.delImageHandler(image.id).catch(reportError);
        throw new Error('The picture could not be added to the file.', { cause });
      }
      await changeListing((images) => [image, ...images]);
    },

    // The entry keeps its place in the list; an id that is not there leaves the entries as they
    // are.
    rename: (image) => changeListing((images) => images.map((each) => (each.id === image.id ? image : each))),

    // The reverse order of `add`: the entry goes first, so a failure after it leaves an unlisted
    // file and not an entry without a picture.
    async delete({ id }) {
      await changeListing((images) => images.filter((each) => each.id !== id));
      await files.delImageHandler(id);
      if (id !== withoutEnding(id)) await shell.removeFromProject(`images/thumbnails/${withoutEnding(id)}`);
    },
  };
}

/** `fetch` cannot tell how much of a body has gone out. */
function post(body: FormData, signal: AbortSignal, progress: (share: number) => void): Promise<void> {
  return new Promise((resolve, reject) => {
    // An aborted signal does not fire `abort` again, so the listener below would miss it. Thrown
    // in here, the error becomes a rejection.
    signal.throwIfAborted();
    const request = new XMLHttpRequest();
    request.open('POST', new URL('upload', QZ_Global.serverURL()));
    request.withCredentials = true;
    // Headers can be set only between `open` and `send`.
    for (const [name, value] of Object.entries(proofOf(QZ_UserSession.getUser()))) request.setRequestHeader(name, value);
    // An unknown length has a total of 0 and counts as 1, which avoids a division by zero.
    request.upload.onprogress = ({ loaded, total }) => progress(total ? loaded / total : 1);
    // `loadend` follows success, failure and abort alike, so this one handler settles the promise
    // in each case. After an abort or a lost connection the status is 0 and the text empty, which
    // gives the general sentence. A text sent with a status below 500 is shown as it is, and
    // `invalid` rejects even with status 200.
    request.onloadend = () => {
      const { status, responseText } = request;
      if (responseText.trim() === 'invalid') reject(new Error(pictureRefusals.damaged));
      else if (status === 200) resolve();
      else reject(new Error((status < 500 && responseText) || 'The upload broke off, and nothing was stored.'));
    };
    signal.addEventListener('abort', () => request.abort());
    request.send(body);
  });
}
